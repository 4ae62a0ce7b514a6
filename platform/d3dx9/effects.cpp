#include "d3d9link.h"
#include "d3dx9.h"
#include "effectcompiler.h"
#include "effecthandles.h"
#include "effectvalues.h"
#include "folderinclude.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

namespace {

/// Values of shared parameters, each under its name's number.
class EffectPool final : public ID3DXEffectPool
{
public:
    struct Value
    {
        std::vector<DWORD> numbers;
        IDirect3DBaseTexture9* texture = nullptr;
        UINT version = 0;   // 0: no effect has brought it yet
    };

    ~EffectPool() override
    {
        for (Value& value : m_Values)
            if (value.texture)
                value.texture->Release();
    }

    Value& Get(UINT name)
    {
        if (m_Values.size() <= name)
            m_Values.resize(name + 1);
        return m_Values[name];
    }
    UINT GetVersion() const { return m_nVersion; }
    void MarkChanged(Value& value) { value.version = ++m_nVersion; }

private:
    std::vector<Value> m_Values;
    UINT m_nVersion = 0;
};

/// Equal shaders of all effects are one, so that their programs are linked once.
template <typename Shader>
Shader* FindShader(IDirect3DDevice9* device, const std::vector<DWORD>& words, HRESULT (IDirect3DDevice9::*create)(const DWORD*, Shader**))
{
    static std::map<std::vector<DWORD>, Shader*> shaders;   // kept for the process
    if (words.empty())
        return nullptr;
    Shader*& shader = shaders[words];
    if (!shader)
        (device->*create)(words.data(), &shader);
    return shader;
}

struct PassShaders
{
    IDirect3DVertexShader9* vertex;
    IDirect3DPixelShader9* pixel;
};

/// What all effects of one program share.
struct EffectClass
{
    std::shared_ptr<const EffectProgram> program;
    std::vector<D3DXHANDLE> names;   // of the parameters
    std::vector<D3DXHANDLE> techniques;
    std::vector<int> parameters;                     // by number of the name; -1: not here
    std::vector<UINT> sharedParameters;              // the declaration asks for the pool's value
    std::vector<std::vector<PassShaders>> shaders;   // by technique and pass

    EffectClass(std::shared_ptr<const EffectProgram> compiled, IDirect3DDevice9* device) : program(std::move(compiled))
    {
        for (const EffectParameter& parameter : program->parameters) {
            const D3DXHANDLE name = InternName(parameter.name);
            if (parameters.size() <= name->number)
                parameters.resize(name->number + 1, -1);
            parameters[name->number] = int(names.size());
            if (parameter.shared)
                sharedParameters.push_back(UINT(names.size()));
            names.push_back(name);
        }
        for (const EffectTechnique& technique : program->techniques) {
            techniques.push_back(InternIndex(D3DXName::Technique, UINT(techniques.size())));
            std::vector<PassShaders>& passes = shaders.emplace_back();
            for (const EffectPass& pass : technique.passes)
                passes.push_back({FindShader(device, pass.vertexShader, &IDirect3DDevice9::CreateVertexShader),
                                  FindShader(device, pass.pixelShader, &IDirect3DDevice9::CreatePixelShader)});
        }
    }
};

const EffectClass& FindClass(const std::shared_ptr<const EffectProgram>& program, IDirect3DDevice9* device)
{
    static std::map<const EffectProgram*, std::unique_ptr<const EffectClass>> classes;
    std::unique_ptr<const EffectClass>& found = classes[program.get()];
    if (!found)
        found = std::make_unique<const EffectClass>(program, device);
    return *found;
}

/// The device as it was before a technique changed it.
class SavedState
{
public:
    void Save(IDirect3DDevice9* device, const EffectProgram& program, const EffectTechnique& technique)
    {
        device->GetVertexShader(&m_pVertexShader);
        device->GetPixelShader(&m_pPixelShader);
        for (const EffectPass& pass : technique.passes) {
            for (const EffectRenderState& state : pass.states) {
                DWORD value = 0;
                device->GetRenderState(state.type, &value);
                m_RenderStates.push_back({state.type, value});
            }
            for (const UINT sampler : pass.samplers)
                SaveSampler(device, program.samplers[sampler]);
        }
    }

    void Restore(IDirect3DDevice9* device)
    {
        device->SetVertexShader(m_pVertexShader);
        device->SetPixelShader(m_pPixelShader);
        for (const EffectRenderState& state : m_RenderStates)
            device->SetRenderState(state.type, state.value);
        for (const SamplerValue& state : m_SamplerStates)
            device->SetSamplerState(state.stage, state.type, state.value);
        for (const StageTexture& saved : m_Textures)
            device->SetTexture(saved.stage, saved.texture);
        Forget();
    }

    void Forget()
    {
        for (D3DObject* object : {static_cast<D3DObject*>(m_pVertexShader), static_cast<D3DObject*>(m_pPixelShader)})
            if (object)
                object->Release();
        m_pVertexShader = nullptr;
        m_pPixelShader = nullptr;
        for (const StageTexture& saved : m_Textures)
            if (saved.texture)
                saved.texture->Release();
        m_RenderStates.clear();
        m_SamplerStates.clear();
        m_Textures.clear();
    }

private:
    struct SamplerValue
    {
        UINT stage;
        D3DSAMPLERSTATETYPE type;
        DWORD value;
    };
    struct StageTexture
    {
        UINT stage;
        IDirect3DBaseTexture9* texture;
    };

    void SaveSampler(IDirect3DDevice9* device, const EffectSampler& sampler)
    {
        for (const EffectSamplerState& state : sampler.states) {
            DWORD value = 0;
            device->GetSamplerState(sampler.stage, state.type, &value);
            m_SamplerStates.push_back({sampler.stage, state.type, value});
        }
        if (sampler.texture < 0)
            return;
        IDirect3DBaseTexture9* texture = nullptr;
        device->GetTexture(sampler.stage, &texture);
        m_Textures.push_back({sampler.stage, texture});
    }

    IDirect3DVertexShader9* m_pVertexShader = nullptr;
    IDirect3DPixelShader9* m_pPixelShader = nullptr;
    std::vector<EffectRenderState> m_RenderStates;
    std::vector<SamplerValue> m_SamplerStates;
    std::vector<StageTexture> m_Textures;
};

class Effect final : public ID3DXEffect
{
public:
    Effect(const EffectClass& effectClass, EffectPool* pool)
        : m_Class(effectClass), m_Program(*effectClass.program), m_Values(m_Program), m_pPool(pool)
    {
        if (!pool)
            return;
        pool->AddRef();
        m_SeenVersions.resize(m_Class.sharedParameters.size());
        for (const UINT parameter : m_Class.sharedParameters)
            if (pool->Get(m_Class.names[parameter]->number).version == 0)
                Publish(parameter);
    }

    ~Effect() override
    {
        m_Saved.Forget();
        if (m_pPool)
            m_pPool->Release();
    }

    HRESULT GetDesc(D3DXEFFECT_DESC* desc) override
    {
        if (!desc)
            return D3DERR_INVALIDCALL;
        *desc = {"", UINT(m_Program.parameters.size()), UINT(m_Program.techniques.size()), m_Program.functions};
        return D3D_OK;
    }

    D3DXHANDLE GetParameter(D3DXHANDLE parent, UINT index) override
    {
        return parent || index >= m_Class.names.size() ? nullptr : m_Class.names[index];
    }

    D3DXHANDLE GetParameterByName(D3DXHANDLE parent, const char* name) override
    {
        const D3DXHANDLE handle = parent || !name ? nullptr : FindName(name);
        return Find(handle) < 0 ? nullptr : handle;
    }

    HRESULT GetParameterDesc(D3DXHANDLE handle, D3DXPARAMETER_DESC* desc) override
    {
        const int index = Find(handle);
        if (index < 0 || !desc)
            return D3DERR_INVALIDCALL;
        const EffectParameter& parameter = m_Program.parameters[size_t(index)];
        *desc = {};
        desc->Name = parameter.name.c_str();
        desc->Semantic = parameter.semantic.empty() ? nullptr : parameter.semantic.c_str();
        desc->Class = parameter.kind;
        desc->Type = parameter.type;
        desc->Bytes = sizeof(IDirect3DBaseTexture9*);
        if (!parameter.IsTexture()) {
            desc->Rows = parameter.rows;
            desc->Columns = parameter.columns;
            desc->Elements = parameter.elements;
            desc->Bytes = parameter.AllRows() * parameter.columns * UINT(sizeof(float));
        }
        return D3D_OK;
    }

    D3DXHANDLE GetTechnique(UINT index) override { return index < m_Class.techniques.size() ? m_Class.techniques[index] : nullptr; }

    D3DXHANDLE GetTechniqueByName(const char* name) override
    {
        for (UINT i = 0; name && i < m_Program.techniques.size(); i++)
            if (m_Program.techniques[i].name == name)
                return m_Class.techniques[i];
        return nullptr;
    }

    HRESULT GetTechniqueDesc(D3DXHANDLE handle, D3DXTECHNIQUE_DESC* desc) override
    {
        if (!IsTechnique(handle) || !desc)
            return D3DERR_INVALIDCALL;
        const EffectTechnique& technique = m_Program.techniques[handle->number];
        *desc = {technique.name.c_str(), UINT(technique.passes.size()), 0};
        return D3D_OK;
    }

    /// Pass handles count through the passes of all techniques.
    D3DXHANDLE GetPass(D3DXHANDLE technique, UINT index) override
    {
        if (!IsTechnique(technique) || index >= m_Program.techniques[technique->number].passes.size())
            return nullptr;
        for (UINT before = 0; before < technique->number; before++)
            index += UINT(m_Program.techniques[before].passes.size());
        return InternIndex(D3DXName::Pass, index);
    }

    HRESULT GetPassDesc(D3DXHANDLE handle, D3DXPASS_DESC* desc) override
    {
        if (!handle || handle->kind != D3DXName::Pass || !desc)
            return D3DERR_INVALIDCALL;
        UINT index = handle->number;
        for (const EffectTechnique& technique : m_Program.techniques) {
            if (index < technique.passes.size()) {
                const EffectPass& pass = technique.passes[index];
                const auto function = [](const std::vector<DWORD>& words) { return words.empty() ? nullptr : words.data(); };
                *desc = {pass.name.c_str(), 0, function(pass.vertexShader), function(pass.pixelShader)};
                return D3D_OK;
            }
            index -= UINT(technique.passes.size());
        }
        return D3DERR_INVALIDCALL;
    }

    HRESULT SetTechnique(D3DXHANDLE handle) override
    {
        if (!IsTechnique(handle))
            return D3DERR_INVALIDCALL;
        m_nTechnique = handle->number;
        return D3D_OK;
    }

    HRESULT Begin(UINT* passes, DWORD flags) override
    {
        m_pDevice = D3DCurrentDevice();
        if (!m_pDevice || m_nTechnique >= m_Program.techniques.size())
            return D3DERR_INVALIDCALL;
        const EffectTechnique& technique = m_Program.techniques[m_nTechnique];
        if (passes)
            *passes = UINT(technique.passes.size());
        m_Saved.Forget();
        m_bRestores = !(flags & D3DXFX_DONOTSAVESTATE);
        if (m_bRestores)
            m_Saved.Save(m_pDevice, m_Program, technique);
        m_pPass = nullptr;
        return D3D_OK;
    }

    HRESULT BeginPass(UINT index) override
    {
        if (!m_pDevice || index >= m_Program.techniques[m_nTechnique].passes.size())
            return D3DERR_INVALIDCALL;
        m_pPass = &m_Program.techniques[m_nTechnique].passes[index];
        if (m_pPassOfStates != m_pPass || m_nStateChanges != D3DStateChanges())
            SetStates(m_Class.shaders[m_nTechnique][index]);
        m_bChanged = true;   // others have drawn since
        return CommitChanges();
    }

    HRESULT CommitChanges() override
    {
        if (!m_pPass)
            return D3DERR_INVALIDCALL;
        TakeSharedValues();
        if (!std::exchange(m_bChanged, false))
            return D3D_OK;
        for (const UINT index : m_pPass->samplers) {
            const EffectSampler& sampler = m_Program.samplers[index];
            if (sampler.texture >= 0)
                m_pDevice->SetTexture(sampler.stage, m_Values.GetTexture(size_t(sampler.texture)));
        }
        if (!m_pPass->vertexShader.empty())
            D3DSetShaderRegisters(m_pDevice, m_Values.GetFloats(), m_Values.GetInts(), m_Values.GetBools(), m_Values.TakeChange());
        return D3D_OK;
    }

    HRESULT EndPass() override
    {
        m_pPass = nullptr;
        return D3D_OK;
    }

    HRESULT End() override
    {
        if (!m_pDevice)
            return D3DERR_INVALIDCALL;
        if (m_bRestores)
            m_Saved.Restore(m_pDevice);
        m_bRestores = false;
        m_pDevice = nullptr;
        m_pPass = nullptr;
        return D3D_OK;
    }

    HRESULT SetFloat(D3DXHANDLE handle, float value) override { return SetFloatArray(handle, &value, 1); }

    HRESULT SetFloatArray(D3DXHANDLE handle, const float* values, UINT count) override
    {
        return Change(handle, values, [&](const EffectParameter& parameter) { m_Values.SetPacked(parameter, values, count); });
    }

    HRESULT SetVector(D3DXHANDLE handle, const D3DXVECTOR4* vector) override { return SetVectorArray(handle, vector, 1); }

    HRESULT SetVectorArray(D3DXHANDLE handle, const D3DXVECTOR4* vectors, UINT count) override
    {
        return Change(handle, vectors, [&](const EffectParameter& parameter) { m_Values.SetRows(parameter, &vectors->x, count, 4); });
    }

    HRESULT SetMatrix(D3DXHANDLE handle, const D3DXMATRIX* matrix) override { return SetMatrixArray(handle, matrix, 1); }

    HRESULT SetMatrixArray(D3DXHANDLE handle, const D3DXMATRIX* matrices, UINT count) override
    {
        return Change(handle, matrices, [&](const EffectParameter& parameter) { m_Values.SetMatrices(parameter, matrices, count); });
    }

    HRESULT SetTexture(D3DXHANDLE handle, IDirect3DBaseTexture9* texture) override
    {
        const int index = Find(handle);
        if (index < 0 || !m_Program.parameters[size_t(index)].IsTexture())
            return D3DERR_INVALIDCALL;
        m_Values.SetTexture(size_t(index), texture);
        m_bChanged = true;
        if (m_pPool && m_Program.parameters[size_t(index)].shared)
            Publish(UINT(index));
        return D3D_OK;
    }

    HRESULT GetValue(D3DXHANDLE handle, void* data, UINT bytes) override
    {
        const int index = Find(handle);
        if (index < 0 || !data)
            return D3DERR_INVALIDCALL;
        TakeSharedValues();
        const EffectParameter& parameter = m_Program.parameters[size_t(index)];
        if (!parameter.IsTexture()) {
            m_Values.GetPacked(parameter, static_cast<DWORD*>(data), bytes / sizeof(DWORD));
            return D3D_OK;
        }
        IDirect3DBaseTexture9* texture = m_Values.GetTexture(size_t(index));
        if (bytes < sizeof(texture))
            return D3DERR_INVALIDCALL;
        if (texture)
            texture->AddRef();
        *static_cast<IDirect3DBaseTexture9**>(data) = texture;
        return D3D_OK;
    }

private:
    /// The parameter of that name, or -1.
    int Find(D3DXHANDLE handle) const
    {
        return handle && handle->kind == D3DXName::Parameter && handle->number < m_Class.parameters.size()
                   ? m_Class.parameters[handle->number]
                   : -1;
    }

    bool IsTechnique(D3DXHANDLE handle) const
    {
        return handle && handle->kind == D3DXName::Technique && handle->number < m_Program.techniques.size();
    }

    template <typename Write>
    HRESULT Change(D3DXHANDLE handle, const void* values, Write write)
    {
        const int index = Find(handle);
        if (index < 0 || !values || m_Program.parameters[size_t(index)].IsTexture())
            return D3DERR_INVALIDCALL;
        const EffectParameter& parameter = m_Program.parameters[size_t(index)];
        write(parameter);
        m_bChanged = true;
        if (m_pPool && parameter.shared)
            Publish(UINT(index));
        return D3D_OK;
    }

    /// All that the pass sets apart from its values. The device keeps it until someone changes a state.
    void SetStates(const PassShaders& shaders)
    {
        m_pDevice->SetVertexShader(shaders.vertex);
        m_pDevice->SetPixelShader(shaders.pixel);
        for (const EffectRenderState& state : m_pPass->states)
            m_pDevice->SetRenderState(state.type, state.value);
        for (const UINT sampler : m_pPass->samplers)
            for (const EffectSamplerState& state : m_Program.samplers[sampler].states)
                m_pDevice->SetSamplerState(m_Program.samplers[sampler].stage, state.type, state.value);
        m_pPassOfStates = m_pPass;
        m_nStateChanges = D3DStateChanges();
    }

    /// Gives the pool this effect's value.
    void Publish(UINT index)
    {
        EffectPool::Value& value = m_pPool->Get(m_Class.names[index]->number);
        const EffectParameter& parameter = m_Program.parameters[index];
        if (parameter.IsTexture()) {
            IDirect3DBaseTexture9* texture = m_Values.GetTexture(index);
            if (texture)
                texture->AddRef();
            if (value.texture)
                value.texture->Release();
            value.texture = texture;
        } else {
            value.numbers.resize(size_t(parameter.AllRows()) * parameter.columns);
            m_Values.GetPacked(parameter, value.numbers.data(), value.numbers.size());
        }
        m_pPool->MarkChanged(value);
    }

    void TakeSharedValues()
    {
        if (!m_pPool || m_nSeenVersion == m_pPool->GetVersion())
            return;
        m_nSeenVersion = m_pPool->GetVersion();
        for (size_t i = 0; i < m_SeenVersions.size(); i++) {
            const UINT index = m_Class.sharedParameters[i];
            const EffectPool::Value& value = m_pPool->Get(m_Class.names[index]->number);
            if (m_SeenVersions[i] == value.version)
                continue;
            m_SeenVersions[i] = value.version;
            m_bChanged = true;
            if (m_Program.parameters[index].IsTexture())
                m_Values.SetTexture(index, value.texture);
            else
                m_Values.CopyFrom(m_Program.parameters[index], value.numbers);
        }
    }

    const EffectClass& m_Class;
    const EffectProgram& m_Program;
    EffectValues m_Values;
    EffectPool* m_pPool;
    bool m_bChanged = true;   // values that the pass has not sent yet
    UINT m_nSeenVersion = 0;
    std::vector<UINT> m_SeenVersions;   // of the shared parameters

    UINT m_nTechnique = 0;
    IDirect3DDevice9* m_pDevice = nullptr;         // between Begin and End
    const EffectPass* m_pPass = nullptr;           // between BeginPass and EndPass
    const EffectPass* m_pPassOfStates = nullptr;   // whose states the device had when it counted m_nStateChanges
    uint64_t m_nStateChanges = 0;
    SavedState m_Saved;
    bool m_bRestores = false;
};

HRESULT CreateEffect(IDirect3DDevice9* device, std::string_view text, const char* fileName, const D3DXMACRO* macros, ID3DXInclude* include,
                     ID3DXEffectPool* pool, ID3DXEffect** effect, ID3DXBuffer** errors)
{
    std::string errorText;
    const auto program = CompileEffect(text, fileName, macros, include, errorText);
    if (!program) {
        if (errors)
            *errors = new ID3DXBuffer(std::vector<BYTE>(errorText.c_str(), errorText.c_str() + errorText.size() + 1));
        return E_FAIL;
    }
    *effect = new Effect(FindClass(program, device), static_cast<EffectPool*>(pool));
    return D3D_OK;
}

}

HRESULT D3DXCreateEffect(IDirect3DDevice9* device, const void* text, UINT bytes, const D3DXMACRO* macros, ID3DXInclude* include, DWORD,
                         ID3DXEffectPool* pool, ID3DXEffect** effect, ID3DXBuffer** errors)
{
    if (errors)
        *errors = nullptr;
    if (!device || !text || !effect)
        return D3DERR_INVALIDCALL;
    *effect = nullptr;
    return CreateEffect(device, {static_cast<const char*>(text), bytes}, "effect", macros, include, pool, effect, errors);
}

HRESULT D3DXCreateEffectFromFileA(IDirect3DDevice9* device, const char* name, const D3DXMACRO* macros, ID3DXInclude* include, DWORD,
                                  ID3DXEffectPool* pool, ID3DXEffect** effect, ID3DXBuffer** errors)
{
    if (errors)
        *errors = nullptr;
    if (!device || !name || !effect)
        return D3DERR_INVALIDCALL;
    *effect = nullptr;
    std::string text;
    if (!ReadEffectFile(name, text))
        return D3DERR_NOTFOUND;
    FolderInclude beside(name);
    return CreateEffect(device, text, name, macros, include ? include : &beside, pool, effect, errors);
}

HRESULT D3DXCreateEffectPool(ID3DXEffectPool** pool)
{
    if (!pool)
        return D3DERR_INVALIDCALL;
    *pool = new EffectPool;
    return D3D_OK;
}
