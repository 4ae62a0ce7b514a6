#include "twfxelement.h"
#include "twfxmeshdata.h"
#include "twparticlefile.h"

#include "../../Streams/tests/damagedfile.h"
#include "testing/savedfile.h"

#include <gtest/gtest.h>
#include <cstring>
#include <fstream>

namespace {

void AddKeys(CTwFXTable& table, int nType, std::initializer_list<std::pair<float, float>> keys)
{
    for (const auto& [fTime, fValue] : keys)
        table.AddKey(std::make_unique<CTwFXTableValue>(nType, fTime, fValue, fValue * 2, fValue * 3));
}

void WriteInts(CTwDataStream* pStream, std::initializer_list<int> values)
{
    for (int nValue : values)
        pStream->Write(&nValue, 4, 4);
}

/// A particle element's common part with a key or two in every table.
bool WriteElement(CTwDataStream* pStream)
{
    WriteInts(pStream, {5});
    pStream->Write("a.tpf", 5, 0);
    WriteInts(pStream, {10, 20, 0});
    for (int nType = 0; nType < FX_VALUE_COUNT; ++nType) {
        CTwFXTable table;
        AddKeys(table, nType, {{0.0f, 1.0f}, {1.0f, 2.0f}});
        table.Save(pStream);
    }
    return true;
}

std::vector<BYTE> WriteParticleFile(int nVersion)
{
    return Written([=](CTwDataStream* pStream) {
        const char szPadding[256] = {}, szTexture[260] = "glow.dds";
        TwParticleEmitterRecord record;
        record.Param.nParticleCount = 30;
        record.Param.nLife = 60;
        record.Param.bScreen = 1;
        AddKeys(record.Alpha, FX_VALUE_ALPHA, {{0.0f, 0.0f}, {0.5f, 1.0f}, {1.0f, 0.0f}});
        WriteInts(pStream, {nVersion, 2});
        pStream->Write(szPadding, 120, 0);
        for (int i = 0; i < 2; ++i) {
            pStream->Write(szTexture, 260, 0);
            if (nVersion >= 12) {
                record.Save(pStream);
                continue;
            }
            pStream->Write(&record.Param, 92, 4);
            for (const CTwFXTable* pTable : {&record.Color, &record.Alpha, &record.Scale})
                pTable->Save(pStream);
            pStream->Write(szPadding, 256, 0);
        }
        return true;
    });
}

}

TEST(FXTable, EvaluatesBetweenAndBeyondItsKeys)
{
    CTwFXTable table;
    EXPECT_EQ(table.Evaluate(0, TwFXLinearFloat), nullptr);
    AddKeys(table, FX_VALUE_SCALE, {{0.2f, 2.0f}, {0.5f, 5.0f}, {0.5f, 7.0f}, {1.0f, 12.0f}});
    const struct
    {
        float time, linear, step;
    } cases[] = {{-1, 2, 2}, {0.1f, 2, 2}, {0.3f, 3, 2}, {0.5f, 5, 2}, {0.75f, 9.5f, 7}, {1, 12, 7}, {3, 12, 12}};
    for (const auto& c : cases) {
        EXPECT_NEAR(*table.Evaluate(c.time, TwFXLinearFloat), c.linear, 1e-5f) << c.time;
        EXPECT_EQ(*table.Evaluate(c.time), c.step) << c.time;
    }

    CTwFXTable path;
    AddKeys(path, FX_VALUE_POSITION, {{0.0f, 0.0f}, {10.0f, 10.0f}, {20.0f, 0.0f}});
    EXPECT_NEAR(path.Evaluate(5, TwFXLinearVector)[1], 10, 1e-5f);
    EXPECT_NEAR(path.Evaluate(5, TwFXCatmullRom)[1], 11.25f, 1e-4f);   // swings out before the turn
}

TEST(FXTable, KeepsTheOrderOfItsKeysUntilSorted)
{
    CTwFXTable table;
    AddKeys(table, FX_VALUE_ALPHA, {{1.0f, 1.0f}, {0.0f, 0.0f}, {2.0f, 2.0f}});
    table.RemoveKey(table.GetKey(2));
    table.RemoveKey(9);
    EXPECT_EQ(table.GetMaxTime(), 1);
    EXPECT_EQ(table.GetKey(0)->m_fTime, 1);
    table.Sort();
    EXPECT_EQ(table.GetKey(0)->m_fTime, 0);
    EXPECT_EQ(table.GetKey(2), nullptr);
}

TEST(FXElement, TimesRunFromItsStartToItsLastFrame)
{
    const std::vector<BYTE> bytes = Written(WriteElement);
    CTwMemoryStream stream(const_cast<BYTE*>(bytes.data()), DWORD(bytes.size()));
    CTwFXElement element(FX_ELEMENT_PARTICLE, nullptr);
    ASSERT_TRUE(element.Load(&stream));
    EXPECT_STREQ(element.GetName(), "a.tpf");
    element.Process(9, 0);
    EXPECT_EQ(element.GetWorldMatrix()->_11, 1);   // untouched
    const CTwFXElement instance(FX_ELEMENT_PARTICLE, &element);
    EXPECT_EQ(instance.GetTable(FX_TABLE_SCALE), element.GetTable(FX_TABLE_SCALE));
    element.Process(19, 0);
    EXPECT_FLOAT_EQ(element.GetColor()[3], 2);
    EXPECT_FLOAT_EQ(element.GetWorldMatrix()->_41, 2);
}

/// A mesh, a particle group and a light, each value another, as the effect tool exports them.
TEST(FXElement, ReadsAnEffectSavedBefore)
{
    std::ifstream file(SOURCE_DIR "/engine/EffectFiles/tests/saved/all.tfx", std::ios::binary);
    std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    constexpr int nHeaderSize = 28;
    stream.Seek(nHeaderSize, 0);
    const auto readInts = [&](int nCount) {
        std::vector<int> values(nCount);
        for (int& nValue : values)
            EXPECT_TRUE(stream.ReadValue(nValue));
        return values;
    };
    const char* const names[] = {"flag.skin", "blaze.tpf", ""};
    EXPECT_EQ(readInts(2), (std::vector{120, 3}));   // frames, elements
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(readInts(1), std::vector{i});
        CTwFXElement element(i, nullptr);
        ASSERT_TRUE(element.Load(&stream));
        EXPECT_STREQ(element.GetName(), names[i]);
        EXPECT_EQ(element.GetStartFrame(), DWORD(i + 10));
        EXPECT_EQ(element.GetEndFrame(), DWORD(10 * i + 50));
        EXPECT_EQ(element.GetPositionMode(), i != FX_ELEMENT_MESH);
        for (int nTable = 0; nTable < FX_TABLE_COUNT; ++nTable) {
            const float fFirst = float(10 * i + nTable) / 64;
            EXPECT_EQ(element.GetTable(nTable)->GetKey(0)->GetData()[0], fFirst);
            EXPECT_EQ(element.GetTable(nTable)->GetKey(1)->GetData()[0], fFirst + 3);
            EXPECT_EQ(element.GetTable(nTable)->GetKey(1)->m_fTime, 1);
        }
        if (i == FX_ELEMENT_PARTICLE) {
            EXPECT_EQ(readInts(3), (std::vector{1, 0, 0}));   // iterate, loop, stop
        } else if (i == FX_ELEMENT_POINT_LIGHT) {
            EXPECT_EQ(readInts(1), std::vector{345});   // range
        } else {
            TwFXMeshData mesh;
            ASSERT_TRUE(mesh.Load(&stream, 1.8f));
            EXPECT_EQ((std::vector{mesh.nFacingMode, mesh.nFacingAxis, mesh.nBlendOp, mesh.nSrcBlend, mesh.nDestBlend, mesh.nDepth}),
                      (std::vector{5, 4, 2, 3, 4, 0}));
            EXPECT_EQ(mesh.AxisScale[2].GetKeyCount(), 2);
            EXPECT_EQ(mesh.Custom[3].nTarget, 1);
            EXPECT_EQ(mesh.Custom[3].nKind, 2);
        }
    }
    EXPECT_TRUE(stream.IsEOF());
}

TEST(FXMeshData, FieldsCameWithVersions)
{
    const auto write = [](CTwDataStream* pStream) {
        const CTwFXTable empty;
        WriteInts(pStream, {1, 2, 3, 4, 5, 6, 0});
        for (int i = 0; i < 3; ++i)
            empty.Save(pStream);
        WriteInts(pStream, {-1, 0x20005, 2});
        empty.Save(pStream);
        WriteInts(pStream, {-1, -1});
        return true;
    };
    const std::vector<BYTE> bytes = Written(write);
    const struct
    {
        float version;
        DWORD read;
        int facing, depth, target;
    } cases[] = {{1.4f, 4, 0, 1, -1}, {1.8f, DWORD(bytes.size()), 2, 0, 0x20005}};
    for (const auto& c : cases) {
        CTwMemoryStream stream(const_cast<BYTE*>(bytes.data()), DWORD(bytes.size()));
        TwFXMeshData data;
        EXPECT_TRUE(data.Load(&stream, c.version));
        EXPECT_EQ(stream.Tell(), c.read);
        EXPECT_EQ(data.nFacingMode, c.facing);
        EXPECT_EQ(data.nDepth, c.depth);
        EXPECT_EQ(data.Custom[1].nTarget, c.target);
    }
    ReadDamaged(bytes, 3000, [](CTwDataStream* pStream) { TwFXMeshData().Load(pStream, 1.8f); });
}

TEST(ParticleFile, ReadsBothLayouts)
{
    for (int nVersion : {11, 12}) {
        const std::vector<BYTE> bytes = WriteParticleFile(nVersion);
        CTwMemoryStream stream(const_cast<BYTE*>(bytes.data()), DWORD(bytes.size()));
        TwParticleFile file;
        ASSERT_TRUE(file.Load(&stream)) << nVersion;
        EXPECT_TRUE(stream.IsEOF());
        ASSERT_EQ(file.Emitters.size(), 2u);
        EXPECT_EQ(file.Emitters[1].sTexture, "glow.dds");
        EXPECT_EQ(file.Emitters[1].Record.Param.nLife, 60);
        EXPECT_EQ(file.Emitters[1].Record.Param.nEmissionFrames, 1);   // none would divide by zero
        EXPECT_EQ(file.Emitters[1].Record.Param.bScreen, nVersion == 12);
        EXPECT_EQ(file.Emitters[1].Record.Alpha.GetKeyCount(), 3);
    }
}

TEST(ParticleFile, OpensWhatWasSavedBefore)
{
    const auto save = [](const TwParticleFile& file) {
        return Written([&](CTwDataStream* pStream) {
            TwParticleFile::SaveHeader(pStream, int(file.Emitters.size()));
            for (const TwParticleFile::Emitter& emitter : file.Emitters) {
                TwParticleFile::SaveTextureName(pStream, emitter.sTexture);
                emitter.Record.Save(pStream);
            }
            return true;
        });
    };
    TwParticleFile file;
    for (const char* szTexture : {"glow.dds", "불꽃.dds"}) {
        TwParticleFile::Emitter& emitter = file.Emitters.emplace_back();
        emitter.sTexture = szTexture;
        emitter.Record.Param = {100,  60,    12, 1.5f, 2.5f, {3, 4, 5}, 6.5f, 7.5f, {8, 9, 10}, 11.5f, 12.5f,
                                0.5f, 0.25f, 13, 14,   15,   1,         4,    6,    1,          0};
        AddKeys(emitter.Record.Color, FX_VALUE_COLOR, {{0.0f, 0.125f}, {1.0f, 0.25f}});
        AddKeys(emitter.Record.Alpha, FX_VALUE_ALPHA, {{0.5f, 0.75f}});
        AddKeys(emitter.Record.Scale, FX_VALUE_SCALE, {{0.0f, 16.0f}, {0.25f, 17.0f}, {1.0f, 18.0f}});
    }
    file.Emitters[1].Record.Param.bScreen = 1;
    ExpectSavedFileOpens("engine/EffectFiles/tests/saved/fire.tpf", save(file), [&](std::vector<BYTE> saved) {
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        TwParticleFile loaded;
        EXPECT_TRUE(loaded.Load(&stream));
        return save(loaded);
    });
}

TEST(ParticleFile, DamageStaysWithinTheFile)
{
    for (int nVersion : {11, 12})
        ReadDamaged(WriteParticleFile(nVersion), 5000, [](CTwDataStream* pStream) {
            TwParticleFile file;
            file.Load(pStream);
            for (const auto& emitter : file.Emitters)
                emitter.Record.Alpha.Evaluate(0.5f, TwFXLinearFloat);
        });
    ReadDamaged(Written(WriteElement), 5000, [](CTwDataStream* pStream) {
        CTwFXElement element(FX_ELEMENT_PARTICLE, nullptr);
        if (element.Load(pStream))
            element.Process(element.GetStartFrame(), 0);
    });
}

TEST(ParticleFile, CutsTextureNamesBetweenCharacters)
{
    std::string name = "C:\\a\\";
    for (int i = 0; i < 130; ++i)
        name += "가";
    const std::vector<BYTE> bytes = Written([&](CTwDataStream* pStream) {
        TwParticleFile::SaveTextureName(pStream, name);
        return true;
    });
    ASSERT_EQ(bytes.size(), 260u);
    EXPECT_EQ(std::strlen(reinterpret_cast<const char*>(bytes.data())), 258u);   // two per character, and the end
}
