/*
 * Pins down two ways to store a token list: the binary file of CTokenArray, which carries a stamp,
 * and the compact file of CTokenFile. MakeList supplies the tokens for both, which are saved,
 * loaded and compared as bytes and as texts. The binary form writes numbers with the high byte
 * first, leaves out the value of a GUID and can be refused for its stamp. The compact form puts
 * the low byte first and does keep GUIDs.
 */
#include "Parser.h"
#include "TokenArray.h"
#include "TokenFile.h"
#include "testing/savedfile.h"
#include "testing/testfolder.h"
#include "twdiagnostics.h"

#include <random>
#include <sstream>

namespace {

/// One token of each type.
CTokenList MakeList()
{
    CTokenList list;
    CToken token;
    token.SetLine(3);
    token.SetFile(list.AddFileName("a.txt"));
    // One token serves for all: its line and file stay, while each setter replaces type and value.
    const auto add = [&](auto set, auto value) {
        (token.*set)(value);
        list.Append(token);
    };
    add(&CToken::SetKeyword, "include");
    add(&CToken::SetOperator, "==");
    add(&CToken::SetVariable, "Speed");
    add(&CToken::SetVariable, "SPEED");
    add(&CToken::SetString, "가 b");
    add(&CToken::SetInteger, 258);
    add(&CToken::SetReal, 1.0f);
    add(&CToken::SetBoolean, true);
    add(&CToken::SetGuid, GUID{1, 2, 3, {4}});
    return list;
}

class TokenFiles : public TestFolder
{
protected:
    TokenFiles() { testing::internal::CaptureStderr(); }
    ~TokenFiles() override { testing::internal::GetCapturedStderr(); }

    void Save(const CTokenList& list, int nStamp) const
    {
        CTokenArray array;
        array.Build(list);
        EXPECT_TRUE(array.SaveBinary(Drive("a.bin").c_str(), nStamp));
    }
    // With -1 a file of any stamp is accepted.
    bool Load(CTokenArray& array, int nStamp = -1) const { return array.LoadBinary(Drive("a.bin").c_str(), nStamp); }
};

}

TEST_F(TokenFiles, HaveAFixedLayout)
{
    CTokenList list;
    Save(list, 7);
    // The count of tokens, the count of file names and the stamp, four bytes each. The length must
    // be given, since the literal contains zero bytes.
    EXPECT_EQ(Read("a.bin"), std::string("\0\0\0\0\0\0\0\0\0\0\0\7", 12));
    CTokenArray empty;
    EXPECT_TRUE(Load(empty));
    EXPECT_TRUE(empty.IsEnd());

    CToken token;
    token.SetVariable("abc");
    token.SetLine(2);
    list.Append(token);
    token.SetReal(1);
    list.Append(token);
    list.AddFileName("f");
    Save(list, 0);
    EXPECT_EQ(Read("a.bin"), std::string("\0\0\0\2"
                                         "\0\0\0\3\0\0\0\4abc\0\0\0\0\2\0\0\0\0"
                                         "\0\0\0\6\x3F\x80\0\0\0\0\0\2\0\0\0\0"
                                         "\0\0\0\1\0\0\0\2f\0\0\0\0\0",
                                         54));
}

TEST_F(TokenFiles, GiveTheirTokensBack)
{
    const CTokenList list = MakeList();
    Save(list, 100);
    CTokenArray array;
    ASSERT_TRUE(Load(array, 100));
    EXPECT_EQ(array.GetTokenText(), "Keyword: include at line 3 in file a.txt");
    // Stops at the GUID, the last token, whose text would not match.
    for (auto token = list.begin(); token->GetType() != CToken::T_GUID; ++token, array.Next())
        EXPECT_EQ(array.GetTokenText(), list.GetTokenText(token));
    EXPECT_TRUE(array.GetTokenText().starts_with("Guid: {00000000-"));   // its value is not stored
    EXPECT_EQ(array.Next().GetType(), 0);
    EXPECT_TRUE(array.IsEnd());
    EXPECT_EQ(array.FindFileName("b.txt"), -1);

    // The file's stamp is 100 and may be off by 5 either way: 95 and 105 pass, 94 and 106 do not.
    for (const auto& [nStamp, bGood] : {std::pair(94, false), {95, true}, {105, true}, {106, false}, {-1, true}}) {
        CTokenArray other;
        EXPECT_EQ(Load(other, nStamp), bGood) << nStamp;
    }
}

TEST_F(TokenFiles, OpenAsTheyWereSavedBefore)
{
    Save(MakeList(), 100);
    ExpectSavedFileOpens("util/tests/saved/each-type.bin", Read("a.bin"), [this](const std::string& saved) {
        Write("a.bin", saved);
        CTokenArray array;
        EXPECT_TRUE(Load(array, 100));
        // The stamp is part of the bytes, so it has to equal the one in the first Save.
        EXPECT_TRUE(array.SaveBinary(Drive("b.bin").c_str(), 100));
        return Read("b.bin");
    });
}

TEST_F(TokenFiles, AreRefusedWhenDamaged)
{
    Save(MakeList(), 0);
    const std::string good = Read("a.bin");
    // The first 12 of these bytes alone would read as an empty list with stamp 0.
    Write("a.bin", std::string(200, '\0'));
    CTokenArray lost;
    EXPECT_FALSE(Load(lost));
    EXPECT_TRUE(TwHasToldFiles("a.bin"));
    Save(MakeList(), 0);   // as whoever finds it damaged does at once
    EXPECT_FALSE(TwHasToldFiles("a.bin"));
    for (size_t nSize = 0; nSize < good.size() - 4; ++nSize) {   // the stamp is not needed to read the tokens
        Write("a.bin", good.substr(0, nSize));
        CTokenArray array;
        EXPECT_FALSE(Load(array)) << nSize;
        EXPECT_EQ(array.GetCount(), 0);
    }
    std::mt19937 random(1);
    for (int nRound = 0; nRound < 2000; ++nRound) {
        std::string damaged = good;
        damaged[random() % damaged.size()] = char(random());
        Write("a.bin", damaged);
        CTokenArray array;
        // A failed load leaves a count of 0, and the loop ends at once; otherwise the text of each
        // token is built from the damaged values.
        for (Load(array); !array.IsEnd() && array.GetCount(); array.Next())
            array.GetTokenText();
    }
}

TEST_F(TokenFiles, GettersOfAnotherTypeGiveNothing)
{
    // Clears earlier asserts, so that the text checked below comes from GetString.
    TwResetAsserts();
    CToken token;
    token.SetInteger(5);
    EXPECT_STREQ(token.GetString(), "");
    EXPECT_EQ(std::string(TwGetAssertText()).find("m_Type == STRING"), 0u);
    token.SetString("5");
    // Nothing is converted, not even a string of digits.
    EXPECT_EQ(token.GetInteger(), 0);
    EXPECT_EQ(token.GetReal(), 0);
    EXPECT_STREQ(token.GetText(), "5");
    token.SetReal(1.5f);
    EXPECT_STREQ(token.GetText(), "1.500000");
}

TEST_F(TokenFiles, CompactFormKeepsEachTextOnce)
{
    CTokenFile file;
    std::ostringstream empty;
    EXPECT_TRUE(file.Write(empty, CTokenList(), false));
    EXPECT_EQ(empty.str(), std::string("PCSFILE\1\0\0\0\0\0\0\0\0\0", 17));

    EXPECT_TRUE(file.Save(Drive("a.pcs").c_str(), MakeList()));
    const std::string bytes = Read("a.pcs");
    // 258 is 2 + 1 * 256 and stands as 2, 1, 0, 0 behind its type 5; the real 1.0 follows behind
    // type 6 and true behind type 7.
    EXPECT_NE(bytes.find(std::string("\5\2\1\0\0\6\0\0\x80\x3F\7\1\x8\1", 14)), std::string::npos);
    CTokenList list;
    EXPECT_TRUE(file.Load(Drive("a.pcs").c_str(), list));
    std::string texts;
    for (const CToken& token : list)
        texts += std::string(token.GetText()) + "|";
    // "SPEED" comes back as "Speed": texts that differ only in case are kept once, in the form
    // that came first.
    EXPECT_EQ(texts, "include|==|Speed|Speed|가 b|258|1.000000|true|{00000001-0002-0003-0400-000000000000}|");

    // 256 different names are more than a single byte can count.
    CTokenList many;
    for (int i = 0; i < 256; ++i) {
        CToken token;
        token.SetVariable("v" + std::to_string(i));
        many.Append(token);
    }
    std::stringstream stream;
    EXPECT_TRUE(file.Write(stream, many, true));
    CTokenList read;
    EXPECT_TRUE(file.Read(stream, read));
    EXPECT_STREQ(std::prev(read.end())->GetVariable(), "v255");
}

TEST_F(TokenFiles, CompactFormIsRefusedWhenDamaged)
{
    CTokenFile file;
    std::ostringstream out;
    file.Write(out, MakeList(), true);
    const std::string good = out.str();
    const auto read = [&](const std::string& bytes) {
        CTokenList list;
        std::istringstream in(bytes);
        return file.Read(in, list);
    };
    EXPECT_FALSE(read("PCSFILE"));
    // The byte behind "PCSFILE" has to be 1.
    EXPECT_FALSE(read("PCSFILE\2" + good.substr(8)));
    EXPECT_STREQ(file.GetLastError(), "Not a valid pre-compiled script file.");
    EXPECT_FALSE(read(good.substr(0, good.size() - 1)));
    // An extra byte at the end is refused just as a missing one is.
    EXPECT_FALSE(read(good + "\x63"));

    CTokenList tooLong;
    CToken token;
    token.SetString(std::string(100'000, 'x').c_str());
    tooLong.Append(token);
    // A text of 100,000 characters cannot be stored, and the file is then left empty instead of
    // half written.
    EXPECT_FALSE(file.Save(Drive("long.pcs").c_str(), tooLong));
    EXPECT_EQ(Read("long.pcs"), "");
    std::mt19937 random(1);
    for (int nRound = 0; nRound < 2000; ++nRound) {
        std::string damaged = good;
        damaged[random() % damaged.size()] = char(random());
        read(damaged);
    }
}
