// Particle groups and effects. Each value may change over time: its word is followed by times with their values.
#include "effect.h"
#include "maker.h"
#include "script.h"
#include "twdatastream.h"
#include "twfxelement.h"
#include "twfxmeshdata.h"
#include "twparticlefile.h"

namespace {

constexpr int BLEND_ADD = 0, FACTOR_ONE = 1, FACTOR_ALPHA = 4, FACTOR_REST = 5;   // Direct3D codes - 1

/// Reads the keys behind a word; the type tells how many numbers each has.
void ReadTable(Script& script, int nType, CTwFXTable& table)
{
    table.Clear();
    while (script.IsNumber()) {
        const float fTime = script.GetNumber(), fFirst = script.GetNumber();
        const bool bMany = CTwFXTableValue(nType, 0, 0).GetSize() > int(sizeof(float));
        const float fSecond = bMany ? script.GetNumber() : 0, fThird = bMany ? script.GetNumber() : 0;
        table.AddKey(std::make_unique<CTwFXTableValue>(nType, fTime, fFirst, fSecond, fThird));
    }
}

/// Without any colour things would be black.
void AddWhite(CTwFXTable& table)
{
    if (!table.GetKeyCount())
        table.AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_COLOR, 0.0f, 1.0f, 1.0f, 1.0f));
}

void SaveText(CTwDataStream* pStream, const std::string& text)
{
    pStream->WriteValue(int(text.size()));
    pStream->Write(text.data(), DWORD(text.size()), 0);
}

/// What differs from the defaults.
void ReadEmitter(Script& script, TwParticleEmitterRecord& record)
{
    PARTICLE_EMITTER_DATA& data = record.Param;
    data.vDirection = {0, 1, 0};
    data.vGravity = {0, -1, 0};
    data.fResistTime = 1;
    data.nTextureRepeat = 1;
    data.nBlendOp = BLEND_ADD;
    data.nSrcBlend = FACTOR_ALPHA;
    data.nDestBlend = FACTOR_REST;
    for (;;) {
        if (script.Accept("count")) {
            data.nParticleCount = script.GetInt();
        } else if (script.Accept("life")) {
            data.nLife = script.GetInt();
            data.nEmissionFrames = data.nLife;
        } else if (script.Accept("during")) {
            data.nEmissionFrames = script.GetInt();
        } else if (script.Accept("speed")) {
            data.fSpeedMin = script.GetNumber();
            data.fSpeedMax = script.GetNumber();
        } else if (script.Accept("way")) {
            data.vDirection = script.GetVector();
        } else if (script.Accept("spread")) {
            data.fSpread = script.GetNumber();
        } else if (script.Accept("gravity")) {
            data.fGravity = script.GetNumber();
        } else if (script.Accept("resist")) {
            data.fResistTime = script.GetNumber();
            data.fResistLength = script.GetNumber();
        } else if (script.Accept("spin")) {
            data.fSpinStart = script.GetNumber();
            data.fSpinEnd = script.GetNumber();
            data.bRandomSpin = 1;
        } else if (script.Accept("glowing")) {
            data.nDestBlend = FACTOR_ONE;
        } else if (script.Accept("color")) {
            ReadTable(script, FX_VALUE_COLOR, record.Color);
        } else if (script.Accept("alpha")) {
            ReadTable(script, FX_VALUE_ALPHA, record.Alpha);
        } else if (script.Accept("size")) {
            ReadTable(script, FX_VALUE_SCALE, record.Scale);
        } else {
            break;
        }
    }
    AddWhite(record.Color);
}

/// Behind the word "particles": emitters, each with its texture.
void MakeParticles(Script& script, Output& output)
{
    const std::string name = script.GetText();
    std::vector<std::string> textures;
    std::vector<std::unique_ptr<TwParticleEmitterRecord>> emitters;
    while (script.Accept("emitter")) {
        textures.push_back(script.GetText());
        ReadEmitter(script, *emitters.emplace_back(std::make_unique<TwParticleEmitterRecord>()));
    }
    output.Put("data/" + name + ".tpf", [&](CTwDataStream* pStream) {
        TwParticleFile::SaveHeader(pStream, int(emitters.size()));
        for (size_t i = 0; i < emitters.size(); ++i) {
            TwParticleFile::SaveTextureName(pStream, textures[i]);
            emitters[i]->Save(pStream);
        }
        return true;
    });
}

}

void Element::Read(Script& script)
{
    if (nType != FX_ELEMENT_POINT_LIGHT)
        Name = script.GetText();
    nStart = script.GetInt();
    nEnd = script.GetInt();
    const char* const words[] = {"color", "alpha", "size", "place", "turn"};
    int nDriven = 0;
    for (;;) {
        int nTable = 0;
        while (nTable < FX_TABLE_COUNT && !script.Accept(words[nTable]))
            ++nTable;
        if (nTable < FX_TABLE_COUNT) {
            ReadTable(script, nTable, Tables[nTable]);
        } else if (script.Accept("range")) {
            nRange = script.GetInt();
        } else if (script.Accept("loop")) {
            bLoop = true;
        } else if (script.Accept("trail")) {
            bTrail = true;
        } else if (script.Accept("glowing")) {
            Mesh.nDestBlend = FACTOR_ONE + 1;
        } else if (script.Accept("drive")) {
            // The place of a parameter of the first sub-mesh, and its course from 0 to 1.
            TwFXCustomParameter& custom = Mesh.Custom[nDriven++];
            custom.nTarget = script.GetInt();
            custom.nKind = 1;
            ReadTable(script, FX_VALUE_POSITION, custom.Table);
        } else {
            break;
        }
    }
    AddWhite(Tables[FX_TABLE_COLOR]);
}

void Element::Save(CTwDataStream* pStream) const
{
    pStream->WriteValue(nType);
    SaveText(pStream, Name);
    pStream->WriteValue(nStart);
    pStream->WriteValue(nEnd);
    pStream->WriteValue(0);   // straight ways
    for (const CTwFXTable& table : Tables)
        table.Save(pStream);
    if (nType == FX_ELEMENT_POINT_LIGHT) {
        pStream->WriteValue(nRange);
    } else if (nType == FX_ELEMENT_PARTICLE) {
        for (const int nFlag : {int(bTrail), int(bLoop), 1})
            pStream->WriteValue(nFlag);
    } else {
        for (const int nValue :
             {Mesh.nReserved, Mesh.nFacingMode, Mesh.nFacingAxis, Mesh.nBlendOp, Mesh.nSrcBlend, Mesh.nDestBlend, Mesh.nDepth})
            pStream->WriteValue(nValue);
        for (const CTwFXTable& table : Mesh.AxisScale)
            table.Save(pStream);
        for (const TwFXCustomParameter& custom : Mesh.Custom) {
            pStream->WriteValue(custom.nTarget);
            if (custom.nTarget == -1)
                continue;
            pStream->WriteValue(custom.nKind);
            custom.Table.Save(pStream);
        }
    }
}

namespace {

Effect ReadEffect(Script& script)
{
    Effect effect{script.GetText(), script.GetInt(), {}};
    for (;;) {
        const char* const words[] = {"mesh", "emit", "light"};
        int nType = 0;
        while (nType < 3 && !script.Accept(words[nType]))
            ++nType;
        if (nType == 3)
            return effect;
        effect.Elements.push_back(std::make_unique<Element>());
        effect.Elements.back()->nType = nType;
        effect.Elements.back()->Read(script);
    }
}

bool SaveEffect(CTwDataStream* pStream, const Effect& effect)
{
    struct
    {
        char szText[24] = "Tarnwell FX Export File";
        float fVersion = 1.8f;
    } header;
    pStream->Write(&header, sizeof header, 0);
    pStream->WriteValue(effect.nFrames);
    pStream->WriteValue(int(effect.Elements.size()));
    for (const auto& element : effect.Elements)
        element->Save(pStream);
    return true;
}

void MakeEffects(const std::filesystem::path& source, Output& output)
{
    for (const auto& path : ListSources(source / "effects", ".effect")) {
        Script script(path);
        if (!script.Accept("project"))
            script.Fail("project is missing");
        const std::string project = script.GetText();
        std::vector<Effect> effects;
        while (!script.IsEnd()) {
            if (script.Accept("particles"))
                MakeParticles(script, output);
            else if (script.Accept("effect"))
                effects.push_back(ReadEffect(script));
            else
                script.Fail("particles or effect is missing");
        }
        for (const Effect& effect : effects) {
            output.Put("data/" + effect.Name + ".tfx", [&](CTwDataStream* pStream) { return SaveEffect(pStream, effect); });
            output.Put("data/" + effect.Name + ".fxw", GetProject({&effect, 1}));   // a project makes one effect file
        }
        output.Put("data/" + project + ".fxw", GetProject(effects));
    }
}

const Maker EFFECTS("effects", MakeEffects);

}
