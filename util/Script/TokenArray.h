#pragma once

#include "TokenList.h"

/// The tokens of a finished script with a read cursor, and the binary file in which they are kept beside the text.
class CTokenArray
{
public:
    void Clear();
    void Build(const CTokenList& list);   // only into an empty array

    /// The stamp is the text's write time, or 0.
    bool SaveBinary(const char* szPath, int nStamp) const;

    /// Fails when the file is missing, damaged, or its stamp differs by more than 5 from the expected one; -1: any. Only into
    /// an empty array, which a failure leaves empty.
    bool LoadBinary(const char* szPath, int nExpectedStamp);

    bool IsEnd() const { return m_nCurIndex == GetCount(); }
    const CToken& Next();   // moves on and returns the token there, an empty one at the end
    const CToken& Prev();
    const CToken& GetToken() const;   // under the cursor

    // The token under the cursor, which must have that type.
    const char* GetString() const { return GetToken().GetString(); }
    int GetInteger() const { return GetToken().GetInteger(); }
    float GetReal() const { return GetToken().GetReal(); }
    std::string GetTokenText() const;

    int GetCount() const { return int(m_pToken.size()); }
    const char* GetFileName(int nIndex) const;   // "" for an unknown index
    int GetFileCount() const { return int(m_FileNames.size()); }
    int FindFileName(const char* szName) const;   // -1: absent

private:
    int m_nCurIndex = -1;   // -1: nothing is loaded
    std::vector<CToken> m_pToken;
    std::vector<std::string> m_FileNames;
};
