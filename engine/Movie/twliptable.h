#pragma once
#include <vector>
#include "twrealmovieutil.h"

/// The mouth shape of each sound of speech: a frame of the speaker's animation 0.
class CTwLipTable : public CTwRMData
{
public:
    static constexpr int PHONEME_COUNT = 43;

    void Save(CTwDataStream* pStream) override;
    int Load(CTwDataStream* pStream) override;
    int LoadText(CTwDataStream* pStream) override;
    /// Tells the user when the file is missing, and keeps what it has.
    void LoadFile(const char* szName);

    int GetShape(int nPhoneme) const { return nPhoneme >= 0 && nPhoneme < PHONEME_COUNT ? m_nShapes[nPhoneme] : 0; }
    float GetValue(int nPhoneme) const { return m_fValues[nPhoneme]; }

private:
    int m_nShapes[PHONEME_COUNT] = {};
    float m_fValues[PHONEME_COUNT] = {};   // only stored
};

/// The table of all movies.
extern CTwLipTable g_LipTable;

struct RMLipKey
{
    int nPhoneme;
    float fStart, fEnd;   // seconds from the start of the lip
};

/// The sounds of one spoken line.
class CTwRMKeyArray : public CTwRMData
{
public:
    void Save(CTwDataStream* pStream) override;
    int Load(CTwDataStream* pStream) override;
    int LoadText(CTwDataStream* pStream) override;
    void Clear() { m_Keys.clear(); }
    const std::vector<RMLipKey>& GetKeys() const { return m_Keys; }

private:
    std::vector<RMLipKey> m_Keys;
};

// The next number of a text, without its sign, over all that is no number and over comments. nPosition moves behind the
// character that ends the number; at the end of the text they give 0.
int RMReadInt(const char* szText, int& nPosition, int nLength);
float RMReadReal(const char* szText, int& nPosition, int nLength);
