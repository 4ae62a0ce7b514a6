/*
 * Stores a window's state in the settings together with a checksum under the entry's name plus
 * "Sum", and gives it back only if the two agree.
 */
#include "arrangement.h"

static CString GetSumEntry(const char* szEntry) { return CString(szEntry) + "Sum"; }

void StoreArrangement(const char* szSection, const char* szEntry, const QByteArray& state)
{
    AfxGetApp()->WriteProfileBinary(szSection, szEntry, state.data(), UINT(state.size()));
    AfxGetApp()->WriteProfileInt(szSection, GetSumEntry(szEntry).c_str(), qChecksum(state));
}

QByteArray ReadArrangement(const char* szSection, const char* szEntry)
{
    const std::vector<BYTE> data = AfxGetApp()->GetProfileBinary(szSection, szEntry);
    const QByteArray state(reinterpret_cast<const char*>(data.data()), qsizetype(data.size()));
    const int nSum = qChecksum(state);
    // The computed sum serves as the default, so a state without a stored sum passes.
    const int nStored = AfxGetApp()->GetProfileInt(szSection, GetSumEntry(szEntry).c_str(), nSum);   // older ones have none
    return nStored == nSum ? state : QByteArray();
}
