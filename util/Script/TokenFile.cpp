/*
 * Packs a token list into bytes and unpacks it again. Write first collects the distinct keywords,
 * operators and variables in three tables, then puts out a header, the tables and the tokens,
 * which refer to table texts by index. Read takes the same parts in the same order through a
 * Reader that remembers a failure. The tables are members that both directions rebuild, so one
 * object handles one file at a time. Errors go through SetError and are kept for GetLastError.
 */
#include "TokenFile.h"
#include "filesave.h"
#include "printtotext.h"
#include "twdiagnostics.h"
#include "winpath.h"
#include "wintext.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <sstream>

namespace {

constexpr char TAG[] = "PCSFILE";
constexpr unsigned VERSION = 1;
constexpr size_t LARGEST_COUNT = 65535;   // of table entries, and of a text's bytes
constexpr size_t SMALL_TABLE = 255;       // up to here an index takes one byte

// Lowest byte first, whatever the machine's order: 300 in two bytes becomes 2C 01. Higher bits
// that don't fit are dropped, so callers check the range before.
void Put(std::string& out, unsigned nValue, int nBytes)
{
    for (int i = 0; i < nBytes; ++i)
        out += char(nValue >> 8 * i);
}

void PutText(std::string& out, const std::string& text)
{
    Put(out, unsigned(text.size()), 2);
    out += text;
}

// Write and Read must get the same answer, so the table has to be complete before the first index
// is put or taken. A table of 255 texts has one-byte indices, one of 256 has two-byte indices.
int GetIndexBytes(const std::vector<std::string>& table) { return table.size() > SMALL_TABLE ? 2 : 1; }

/// Takes values off the front of a file's bytes. After the end everything is 0 and IsGood is false.
class Reader
{
public:
    // Only a view is kept; the bytes must outlive the reader.
    explicit Reader(std::string_view bytes) : m_Rest(bytes) {}

    bool IsGood() const { return m_bGood; }
    bool IsEnd() const { return m_Rest.empty(); }

    std::string_view GetBytes(size_t nCount)
    {
        // One request beyond the end makes the reader bad for good. It then hands out nothing and
        // removes nothing, so IsEnd may stay false and loops have to test IsGood too.
        m_bGood = m_bGood && nCount <= m_Rest.size();
        const std::string_view bytes = m_Rest.substr(0, m_bGood ? nCount : 0);
        m_Rest.remove_prefix(bytes.size());
        return bytes;
    }

    unsigned Get(int nBytes)
    {
        unsigned nValue = 0;
        int nShift = 0;
        for (const char nByte : GetBytes(nBytes)) {
            // Without the cast to BYTE, a char of 0x80 or more could be sign-extended and set all
            // the higher bits.
            nValue |= unsigned(BYTE(nByte)) << nShift;
            nShift += 8;
        }
        return nValue;
    }

    std::string_view GetText() { return GetBytes(Get(2)); }

    template <class T>
    T GetValue()
    {
        T value = {};
        const std::string_view bytes = GetBytes(sizeof value);
        // Copied because the bytes may lie at an unaligned address. After a failed read the size
        // is 0 and the value stays zero.
        memcpy(&value, bytes.data(), bytes.size());
        return value;
    }

private:
    std::string_view m_Rest;
    bool m_bGood = true;
};

bool ReadTable(Reader& reader, std::vector<std::string>& table)
{
    // Testing IsGood in the loop ends it at the first missing text, however large the stored count
    // is.
    for (unsigned nCount = reader.Get(2); nCount > 0 && reader.IsGood(); --nCount)
        table.emplace_back(reader.GetText());
    return reader.IsGood();
}

/// What stands behind a token's type. pTable: the texts of that type; null: it has none. false: damaged.
bool ReadValue(Reader& reader, int nType, const std::vector<std::string>* pTable, CToken& token)
{
    if (pTable) {
        const unsigned nIndex = reader.Get(GetIndexBytes(*pTable));
        if (!reader.IsGood() || nIndex >= pTable->size())
            return false;
        const std::string& text = (*pTable)[nIndex];
        nType == CToken::KEYWORD ? token.SetKeyword(text) : nType == CToken::OPERATOR ? token.SetOperator(text) : token.SetVariable(text);
    } else if (nType == CToken::STRING) {
        token.SetString(reader.GetText());
    } else if (nType == CToken::INTEGER) {
        // The four bytes carry the sign along: -1 is stored as FF FF FF FF and comes back as -1.
        token.SetInteger(int(reader.Get(4)));
    } else if (nType == CToken::REAL) {
        token.SetReal(reader.GetValue<float>());
    } else if (nType == CToken::BOOLEAN) {
        token.SetBoolean(reader.Get(1) != 0);
    } else if (nType == CToken::T_GUID) {
        token.SetGuid(reader.GetValue<GUID>());
    } else {
        return false;
    }
    return reader.IsGood();
}

}

// Returns false in every case, so that callers can report and fail in one statement. Of two calls
// in a row, both are printed but only the second stays in m_LastError.
bool CTokenFile::SetError(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    m_LastError = PrintToTextV(szFormat, arguments);
    va_end(arguments);
    TwDebugPrint("%s", m_LastError.c_str());
    return false;
}

void CTokenFile::Clear() { *this = CTokenFile(); }

// Relies on the three types following each other in the enum. Null means that the value stands in
// the token itself.
CTokenFile::Table* CTokenFile::GetTable(int nTokenType)
{
    Table* const tables[] = {&m_vecKeyword, &m_vecOperator, &m_vecVariable};
    return nTokenType >= CToken::KEYWORD && nTokenType <= CToken::VARIABLE ? tables[nTokenType - CToken::KEYWORD] : nullptr;
}

// The first match wins. Without case sensitivity, "Begin" and a later "BEGIN" share the entry
// "Begin", and both are read back in that spelling.
int CTokenFile::FindText(const Table& table, const std::string& text) const
{
    const auto found = std::find_if(table.begin(), table.end(), [&](const std::string& entry) {
        return m_bCaseSensitive ? entry == text : _stricmp(entry.c_str(), text.c_str()) == 0;
    });
    return found == table.end() ? -1 : int(found - table.begin());
}

bool CTokenFile::Save(const char* szPath, const CTokenList& list)
{
    std::ostringstream stream;
    // Packed in memory first, so a list that is too large fails before the file on disk is
    // touched.
    if (!Write(stream, list, false))
        return false;
    const std::string bytes = stream.str();
    return SaveBinaryFile(szPath, bytes.data(), bytes.size()) || SetError("ERROR: file %s can't be opened for writing.\n", szPath);
}

/// The type, then the value, for which a text of the tables has its index. false: too long.
bool CTokenFile::PutToken(std::string& out, const CToken& token)
{
    const auto putBytes = [&](const auto& value) { out.append(reinterpret_cast<const char*>(&value), sizeof value); };
    const int nType = token.GetType();
    out += char(nType);
    if (const Table* pTable = GetTable(nType)) {
        // The text is always found, as Write has entered the texts of all tokens before.
        Put(out, unsigned(FindText(*pTable, token.GetText())), GetIndexBytes(*pTable));
    } else if (nType == CToken::STRING) {
        const std::string text = token.GetString();
        if (text.size() > LARGEST_COUNT)
            return false;
        PutText(out, text);
    } else if (nType == CToken::INTEGER) {
        Put(out, unsigned(token.GetInteger()), 4);
    } else if (nType == CToken::REAL) {
        putBytes(token.GetReal());
    } else if (nType == CToken::BOOLEAN) {
        out += char(token.GetBoolean());
    } else if (nType == CToken::T_GUID) {
        putBytes(token.GetGuid());
    }
    return true;
}

bool CTokenFile::Write(std::ostream& stream, const CTokenList& list, bool bCaseSensitive)
{
    Clear();
    // Has to follow Clear, which resets this flag too, and precede the first FindText.
    m_bCaseSensitive = bCaseSensitive;
    for (const CToken& token : list) {
        Table* pTable = GetTable(token.GetType());
        if (pTable && FindText(*pTable, token.GetText()) < 0)
            pTable->push_back(token.GetText());
    }

    std::string out = TAG;
    Put(out, VERSION, 2);
    // Two bytes that Read skips.
    Put(out, 0, 2);
    for (const int nType : {CToken::KEYWORD, CToken::OPERATOR, CToken::VARIABLE}) {
        const Table& table = *GetTable(nType);
        const auto isLong = [](const std::string& text) { return text.size() > LARGEST_COUNT; };
        if (table.size() > LARGEST_COUNT || std::any_of(table.begin(), table.end(), isLong))
            return SetError("The script is too large for a pre-compiled file.\n");
        Put(out, unsigned(table.size()), 2);
        for (const std::string& text : table)
            PutText(out, text);
    }
    for (const CToken& token : list)
        if (!PutToken(out, token))
            return SetError("The script is too large for a pre-compiled file.\n");
    stream.write(out.data(), std::streamsize(out.size()));
    // Flushed before the test, so that a failure of buffered output shows in the result.
    stream.flush();
    return bool(stream);
}

bool CTokenFile::Load(const char* szPath, CTokenList& list)
{
    std::ifstream stream(ToLinuxPath(szPath), std::ios::binary);
    if (stream)
        return Read(stream, list);
    SetError("%s   D1\n", szPath);
    return SetError("ERROR: file %s can't be opened for parsing.\n", szPath);
}

bool CTokenFile::Read(std::istream& stream, CTokenList& list)
{
    Clear();
    if (!stream)
        return SetError("ERROR: file can't be opened for parsing.\n");
    const std::string bytes(std::istreambuf_iterator<char>(stream), {});
    Reader reader(bytes);
    // A shorter input yields an empty view here, which differs from the tag. The size test makes
    // sure of the four bytes for version and filler.
    if (reader.GetBytes(strlen(TAG)) != TAG || bytes.size() < strlen(TAG) + 4) {
        SetError("Header failed check");
        return SetError("Not a valid pre-compiled script file.");
    }
    // Lower version numbers are accepted as well.
    if (reader.Get(2) > VERSION) {
        SetError("Incompatible file version");
        return SetError("Not a valid pre-compiled script file.");
    }
    reader.Get(2);

    const auto fail = [this] {
        SetError("Format error in pre-compiled file.");
        return SetError("Could not read script token table");
    };
    if (!ReadTable(reader, m_vecKeyword) || !ReadTable(reader, m_vecOperator) || !ReadTable(reader, m_vecVariable))
        return fail();
    // No token count is stored; tokens follow each other until the bytes are used up.
    while (!reader.IsEnd()) {
        const int nType = int(reader.Get(1));
        CToken token;
        if (!ReadValue(reader, nType, GetTable(nType), token))
            return fail();
        list.Append(std::move(token));
    }
    return true;
}
