#include "file.h"
#include "wintext.h"
#include <algorithm>
#include <cerrno>
#include <cstring>

CString CFileException::GetErrorMessage() const { return m_strFile + "\n" + GetErrorText(m_nError); }

CFile::CFile(const char* szPath, UINT nFlags)
{
    CFileException error;
    if (!Open(szPath, nFlags, &error))
        throw error;
}

CFile::~CFile() { CFile::Close(); }

bool CFile::Open(const char* szPath, UINT nFlags, CFileException* pError)
{
    CFile::Close();
    m_strPath = szPath;
    const UINT nAccess = nFlags & 3;
    const DWORD nRights = nAccess == modeRead ? GENERIC_READ : nAccess == modeWrite ? GENERIC_WRITE : GENERIC_READ | GENERIC_WRITE;
    const bool bCreate = nFlags & modeCreate;
    const DWORD nCreation = !bCreate ? OPEN_EXISTING : nFlags & modeNoTruncate ? OPEN_ALWAYS : CREATE_ALWAYS;
    m_hFile = CreateFileA(szPath, nRights, 0, nullptr, nCreation, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (m_hFile != INVALID_HANDLE_VALUE)
        return true;
    if (pError)
        *pError = CFileException(GetLastError(), m_strPath);
    return false;
}

void CFile::Close()
{
    if (m_hFile != INVALID_HANDLE_VALUE)
        CloseHandle(m_hFile);
    m_hFile = INVALID_HANDLE_VALUE;
}

void CFile::Throw() const { throw CFileException(GetLastError(), m_strPath); }

UINT CFile::Read(void* pBuffer, UINT nBytes)
{
    DWORD nDone = 0;
    if (!ReadFile(m_hFile, pBuffer, nBytes, &nDone, nullptr))
        Throw();
    return nDone;
}

void CFile::Write(const void* pBuffer, UINT nBytes)
{
    DWORD nDone = 0;
    if (!WriteFile(m_hFile, pBuffer, nBytes, &nDone, nullptr) || nDone != nBytes)
        Throw();
}

LONGLONG CFile::Seek(LONGLONG nOffset, int nFrom)
{
    LONG nHigh = LONG(nOffset >> 32);
    const DWORD nLow = SetFilePointer(m_hFile, LONG(nOffset), &nHigh, nFrom);
    if (nLow == INVALID_SET_FILE_POINTER && GetLastError() != 0)
        Throw();
    return LONGLONG(nHigh) << 32 | nLow;
}

LONGLONG CFile::GetPosition() const { return const_cast<CFile*>(this)->Seek(0, current); }

LONGLONG CFile::GetLength() const
{
    DWORD nHigh = 0;
    const DWORD nLow = GetFileSize(m_hFile, &nHigh);
    return LONGLONG(nHigh) << 32 | nLow;
}

void CFile::SetLength(LONGLONG nLength)
{
    Seek(nLength, begin);
    if (!SetEndOfFile(m_hFile))
        Throw();
}

CString CFile::GetFileName() const
{
    const size_t nCut = m_strPath.find_last_of("\\/");
    return nCut == CString::npos ? m_strPath : m_strPath.substr(nCut + 1);
}

CMemFile::CMemFile(const void* pData, size_t nBytes) : m_Data(static_cast<const BYTE*>(pData), static_cast<const BYTE*>(pData) + nBytes) {}

bool CMemFile::Open(const char*, UINT, CFileException*)
{
    m_nPosition = 0;
    return true;
}

UINT CMemFile::Read(void* pBuffer, UINT nBytes)
{
    const size_t nLeft = m_Data.size() - std::min(m_nPosition, m_Data.size());
    const size_t nDone = std::min<size_t>(nBytes, nLeft);
    if (nDone)
        memcpy(pBuffer, m_Data.data() + m_nPosition, nDone);
    m_nPosition += nDone;
    return UINT(nDone);
}

void CMemFile::Write(const void* pBuffer, UINT nBytes)
{
    if (!nBytes)
        return;
    if (m_Data.size() < m_nPosition + nBytes)
        m_Data.resize(m_nPosition + nBytes);
    memcpy(m_Data.data() + m_nPosition, pBuffer, nBytes);
    m_nPosition += nBytes;
}

LONGLONG CMemFile::Seek(LONGLONG nOffset, int nFrom)
{
    const LONGLONG nBase = nFrom == begin ? 0 : nFrom == current ? GetPosition() : GetLength();
    if (nBase + nOffset < 0)
        throw CFileException(EINVAL, GetFilePath());
    m_nPosition = size_t(nBase + nOffset);
    return GetPosition();
}

void CMemFile::SetLength(LONGLONG nLength)
{
    m_Data.resize(size_t(nLength));
    m_nPosition = m_Data.size();
}

CArchive::CArchive(CFile* pFile, UINT nMode, int) : m_pFile(pFile), m_bLoading(nMode & load) {}

bool CArchive::ReadString(CString& strLine)
{
    strLine.clear();
    char c;
    bool bAny = false;
    while (m_pFile->Read(&c, 1) == 1) {
        bAny = true;
        if (c == '\n')
            break;
        strLine += c;
    }
    if (!strLine.empty() && strLine.back() == '\r')
        strLine.pop_back();
    return bAny;
}

void CArchive::WriteString(const char* szText) { Write(szText, UINT(strlen(szText))); }
