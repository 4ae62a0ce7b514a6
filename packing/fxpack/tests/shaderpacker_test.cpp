/*
 * Runs ShaderPacker on small source trees and checks the archive that it leaves in out/deep. The
 * fixture unpacks that archive with its own reading of the format and compiles the same effects
 * directly through D3DX, so the packed bytes are compared with an independent result. The tests go
 * through both forms of the archive, failing input, a tree without effects, and saves that are
 * disturbed on the way.
 */
#include "shaderpacker.h"
#include "d3dx9compile.h"
#include "folderinclude.h"
#include "testing/diskfaults.h"
#include "testing/testfolder.h"

#include <map>
#include <zlib.h>

namespace {

// The include has to stay on the first line: the failure test cuts the text at its first line
// break and puts a define of SCALE there instead.
const std::string EFFECT = "#include \"Scale.fxh\"\n"
                           "float4 VS(float4 p : POSITION) : POSITION { return p * SCALE; }\n"
                           "float4 PS() : COLOR { return 1; }\n"
                           "technique Only { pass P { VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }\n";

class FxPack : public TestFolder
{
protected:
    HRESULT Pack(const std::string& source) const { return ShaderPacker().Run({source, Drive("out/deep")}); }

    /// Compiled effects by name.
    std::map<std::string, std::string> ReadArchive() const
    {
        // Reads four bytes, the highest first: 00 00 08 00 gives 2048. The casts to BYTE keep a
        // char of 0x80 or more from spreading its sign over the other bytes.
        const auto word = [](const std::string& bytes, size_t nOffset) {
            return size_t(BYTE(bytes[nOffset]) << 24 | BYTE(bytes[nOffset + 1]) << 16 | BYTE(bytes[nOffset + 2]) << 8 |
                          BYTE(bytes[nOffset + 3]));
        };
        const std::string file = Read("out/deep/VxShaders.ccz");
        // Zero is a multiple of 2048, too, so an empty file needs the first condition.
        if (file.size() < 2048 || file.size() % 2048 != 0) {
            ADD_FAILURE() << "the archive has " << file.size() << " bytes";
            return {};
        }
        // In both forms the file begins with the unpacked size, which uncompress needs as the room
        // it may fill.
        std::string block(word(file, 0), 0);
        uLongf nSize = block.size();
        // In a file above 32768 bytes the zlib stream begins at 2048, otherwise right behind the
        // size, at 4. What fills up the last 2048 bytes does not disturb uncompress, which stops
        // at the end of the stream.
        const size_t nStart = file.size() > 32768 ? 2048 : 4;
        EXPECT_EQ(uncompress(reinterpret_cast<BYTE*>(block.data()), &nSize, reinterpret_cast<const BYTE*>(file.data()) + nStart,
                             file.size() - nStart),
                  Z_OK);
        // Unpacked, the count comes first, then entries of 268 bytes, then the code. With three
        // effects the code starts at 4 + 3 * 268 = 808.
        const size_t nCount = word(block, 0), nData = 4 + 268 * nCount;
        std::map<std::string, std::string> effects;
        for (size_t i = 0; i < nCount; ++i) {
            const size_t nEntry = 4 + 268 * i;
            // An entry holds the name, ended by a zero, at 260 the offset counted from nData, and
            // at 264 the size.
            effects[block.c_str() + nEntry] = block.substr(nData + word(block, nEntry + 260), word(block, nEntry + 264));
        }
        return effects;
    }

    // The expected code of one effect, or an empty string if it does not compile. The caller
    // refuses an empty result, so two failures cannot pass as equal.
    static std::string Compile(const std::string& path)
    {
        std::string text;
        EXPECT_TRUE(ReadEffectFile(path.c_str(), text)) << path;
        FolderInclude include(path.c_str());
        ID3DXBuffer *pCode = nullptr, *pErrors = nullptr;
        D3DXCompileEffect(text.data(), UINT(text.size()), path.c_str(), &include, &pCode, &pErrors);
        // The buffer may hold mere warnings, so pCode alone decides about success.
        if (pErrors)
            pErrors->Release();
        if (!pCode)
            return "";
        const std::string bytes(static_cast<const char*>(pCode->GetBufferPointer()), pCode->GetBufferSize());
        pCode->Release();
        return bytes;
    }
};

}

TEST_F(FxPack, EffectsOfTheWholeTreeInBothFormsOfTheArchive)
{
    Write("src/Scale.fxh", "#define SCALE 2\n");
    // The two headers differ, so taking the wrong one for Two.fx would change its code.
    Write("src/sub/Scale.fxh", "#define SCALE 3\n");
    for (const char* szName : {"src/One.fx", "src/sub/Two.fx", "src/One_PC.fx"})
        Write(szName, EFFECT);
    std::string noise;   // too much to fit the small form
    // 1500 names of 60 random letters are 90000 letters with about 4.7 bits each. Even perfect
    // packing leaves more than 50000 bytes, well above 32768.
    for (int nTechnique = 0; nTechnique < 1500; ++nTechnique) {
        noise += "technique ";
        for (int i = 0; i < 60; ++i)
            noise += char('a' + Rand() % 26);
        noise += " { pass P {} }\n";
    }
    for (const std::string& text : {std::string(), noise}) {
        Write("src/Text.fx", text + EFFECT);
        ASSERT_EQ(Pack(Drive("src")), S_OK);
        EXPECT_EQ(Read("out/deep/VxShaders.ccz").size() > 32768, text == noise);
        const auto effects = ReadArchive();
        // Four effects lie in the tree, but One_PC.fx must be left out.
        EXPECT_EQ(effects.size(), 3u);
        for (const char* szName : {"One.fx", "sub\\Two.fx", "Text.fx"}) {
            const std::string code = Compile(Drive("src") + "\\" + szName);
            // Archive names have no folder. For "sub\\Two.fx" rfind gives 3 and the name starts at
            // 4; for "One.fx" it gives npos, and npos + 1 is 0, the whole name.
            const auto effect = effects.find(szName + std::string(szName).rfind('\\') + 1);
            ASSERT_TRUE(effect != effects.end() && !code.empty()) << szName;
            EXPECT_TRUE(effect->second == code) << szName;
        }
    }
}

TEST_F(FxPack, FailuresNameTheFileAndLeaveNoArchive)
{
    Write("src/Good.fx", "#define SCALE 1\n" + EFFECT.substr(EFFECT.find('\n')));
    // 90 characters are the first two lines, 21 + 64, and the word "float" of the third. Good.fx
    // beside it compiles, yet one broken effect must fail the whole folder.
    Write("src/Torn.fx", EFFECT.substr(0, 90));
    const struct
    {
        std::vector<std::string> arguments;
        HRESULT result;
        const char* message;
    } cases[] = {
        {{Drive("src"), Drive("out")}, HRESULT(0xBAADF00D), "Torn.fx"},
        {{Drive("missing"), Drive("out")}, E_FAIL, "missing"},
        {{Drive("src/Good.fx"), Drive("out")}, E_FAIL, "Good.fx"},   // no folder
        {{"/?", "x"}, E_INVALIDARG, ""},
        {{Drive("src")}, E_INVALIDARG, ""},
    };
    for (const auto& c : cases) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(ShaderPacker().Run(c.arguments), c.result) << c.arguments[0];
        // An empty message is found in any text, so the last two cases check the result and the
        // missing archive alone.
        EXPECT_NE(testing::internal::GetCapturedStderr().find(c.message), std::string::npos) << c.arguments[0];
        EXPECT_FALSE(std::filesystem::exists(Linux("out/VxShaders.ccz")));
    }
}

TEST_F(FxPack, NoEffectsMakeAnEmptyArchive)
{
    Write("src/Readme.txt", "nothing");
    testing::internal::CaptureStdout();
    ASSERT_EQ(Pack(Drive("src")), S_OK);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("No effect files found in " + Linux("src")), std::string::npos);
    // ReadArchive also returns an empty map for a file of the wrong size, but then it has already
    // failed the test.
    EXPECT_TRUE(ReadArchive().empty());
}

TEST_F(FxPack, AnArchiveIsReplacedWholeOrToldAbout)
{
    int nVersion = 0;
    std::string errors;
    // The number in the technique's name makes the content of each version differ, so an old
    // archive can be told from a new one.
    const auto change = [&] { Write("src/One.fx", "technique T" + std::to_string(++nVersion) + " { pass P {} }\n"); };
    const auto save = [&] {
        testing::internal::CaptureStderr();
        const bool bSaved = Pack(Drive("src")) == S_OK;
        errors = testing::internal::GetCapturedStderr();
        return bSaved;
    };
    // The exchange empties the errors, so a message counts for one save and not for the next.
    ExpectWholeSaves({m_Folder, {"out/deep/VxShaders.ccz"}, change, save, [&] { return !std::exchange(errors, "").empty(); }});
}
