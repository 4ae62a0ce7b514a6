/*
 * Compiles effect text and runs the result on the Direct3D 9 device: techniques and passes are
 * chosen, parameter values go to shader registers and textures, and the device can be put back
 * afterwards. CreateEffect finds the EffectClass that effects of one compiled program share, while
 * each Effect keeps its own values. Drawing goes through Begin, BeginPass, CommitChanges after
 * later changes of values, EndPass and End. Shared parameters travel through an EffectPool: a
 * setter publishes the value under its name's number, and other effects fetch it in CommitChanges
 * or GetValue.
 */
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
    // Numbers are kept packed, row after row without the gaps of the registers, because the same
    // name may lie at another place in another effect. The texture is held by a reference that
    // Effect::Publish adds.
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

    // Makes room for names not seen before; their values start with version 0. A call that grows
    // the vector moves the values, so a returned reference must not be kept across another Get.
    Value& Get(UINT nName)
    {
        if (m_Values.size() <= nName)
            m_Values.resize(nName + 1);
        return m_Values[nName];
    }
    UINT GetVersion() const { return m_nVersion; }
    // One counter runs over all values, so an effect can tell by a single comparison with
    // GetVersion whether anything has changed. If the counter stands at 8, the next changed value
    // gets version 9.
    void MarkChanged(Value& value) { value.version = ++m_nVersion; }

private:
    std::vector<Value> m_Values;
    UINT m_nVersion = 0;
};

/// Equal shaders of all effects are one, so that their programs are linked once.
template <typename Shader>
Shader* FindShader(IDirect3DDevice9* pDevice, const std::vector<DWORD>& words, HRESULT (IDirect3DDevice9::*create)(const DWORD*, Shader**))
{
    static std::map<std::vector<DWORD>, Shader*> shaders;   // kept for the process
    // A pass without this kind of shader has no words. The null goes on to SetStates, which then
    // unbinds the shader.
    if (words.empty())
        return nullptr;
    // This refers to the entry in the map, so the call below stores the new shader right there. An
    // entry that is still null is tried again at the next request.
    Shader*& shader = shaders[words];
    if (!shader)
        (pDevice->*create)(words.data(), &shader);
    return shader;
}

// Borrowed pointers: the maps in FindShader keep the shaders, so no references are counted here.
// Null stands for a pass without that shader.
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

    EffectClass(std::shared_ptr<const EffectProgram> compiled, IDirect3DDevice9* pDevice) : program(std::move(compiled))
    {
        for (const EffectParameter& parameter : program->parameters) {
            const D3DXHANDLE pName = InternName(parameter.name);
            // The table is indexed by the number of the interned name, not by the order in the
            // program, so it can have gaps. If the first parameter's name has number 3 and the
            // second's 7, the table ends with eight entries: [3] is 0, [7] is 1 and the rest are
            // -1.
            if (parameters.size() <= pName->number)
                parameters.resize(pName->number + 1, -1);
            // Until the handle is pushed at the end of the loop, names.size() is the index of this
            // parameter, so the uses of it must stay before that push.
            parameters[pName->number] = int(names.size());
            if (parameter.shared)
                sharedParameters.push_back(UINT(names.size()));
            names.push_back(pName);
        }
        for (const EffectTechnique& technique : program->techniques) {
            // The number in a technique handle is the technique's index. IsTechnique checks it
            // against the program's count, and GetTechniqueDesc and SetTechnique use it directly.
            techniques.push_back(InternIndex(D3DXName::Technique, UINT(techniques.size())));
            std::vector<PassShaders>& passes = shaders.emplace_back();
            for (const EffectPass& pass : technique.passes)
                passes.push_back({FindShader(pDevice, pass.vertexShader, &IDirect3DDevice9::CreateVertexShader),
                                  FindShader(pDevice, pass.pixelShader, &IDirect3DDevice9::CreatePixelShader)});
        }
    }
};

// The key is the address of the program, so effects share a class if they are given the same
// program object. The class holds a shared_ptr to it, which keeps the address from being used
// again. Entries are not removed, so the reference stays valid for as long as an Effect needs it.
const EffectClass& FindClass(const std::shared_ptr<const EffectProgram>& program, IDirect3DDevice9* pDevice)
{
    static std::map<const EffectProgram*, std::unique_ptr<const EffectClass>> classes;
    std::unique_ptr<const EffectClass>& found = classes[program.get()];
    if (!found)
        found = std::make_unique<const EffectClass>(program, pDevice);
    return *found;
}

/// The device as it was before a technique changed it.
class SavedState
{
public:
    // Reads only the shaders and what the passes of this technique set; other states changed
    // before End are not put back. It overwrites the shader pointers and appends to the lists, so
    // Forget has to run first. The getters of shaders and textures add references, which Forget
    // gives up.
    void Save(IDirect3DDevice9* pDevice, const EffectProgram& program, const EffectTechnique& technique)
    {
        pDevice->GetVertexShader(&m_pVertexShader);
        pDevice->GetPixelShader(&m_pPixelShader);
        for (const EffectPass& pass : technique.passes) {
            // A state set by two passes is saved twice, both times with the same value, since
            // nothing is set in between. Restoring it twice does not matter.
            for (const EffectRenderState& state : pass.states) {
                DWORD nValue = 0;
                pDevice->GetRenderState(state.type, &nValue);
                m_RenderStates.push_back({state.type, nValue});
            }
            for (const UINT nSampler : pass.samplers)
                SaveSampler(pDevice, program.samplers[nSampler]);
        }
    }

    // Forget comes last because the saved references must keep the shaders and textures alive
    // until the device has them again.
    void Restore(IDirect3DDevice9* pDevice)
    {
        pDevice->SetVertexShader(m_pVertexShader);
        pDevice->SetPixelShader(m_pPixelShader);
        for (const EffectRenderState& state : m_RenderStates)
            pDevice->SetRenderState(state.type, state.value);
        for (const SamplerValue& state : m_SamplerStates)
            pDevice->SetSamplerState(state.stage, state.type, state.value);
        for (const StageTexture& saved : m_Textures)
            pDevice->SetTexture(saved.stage, saved.texture);
        Forget();
    }

    // Drops the saved state without touching the device. Everything is emptied afterwards, so a
    // second call does nothing.
    void Forget()
    {
        for (D3DObject* pObject : {static_cast<D3DObject*>(m_pVertexShader), static_cast<D3DObject*>(m_pPixelShader)})
            if (pObject)
                pObject->Release();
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

    void SaveSampler(IDirect3DDevice9* pDevice, const EffectSampler& sampler)
    {
        for (const EffectSamplerState& state : sampler.states) {
            DWORD nValue = 0;
            pDevice->GetSamplerState(sampler.stage, state.type, &nValue);
            m_SamplerStates.push_back({sampler.stage, state.type, nValue});
        }
        // Without a texture parameter CommitChanges leaves the texture of this stage alone, so
        // there is nothing to save.
        if (sampler.texture < 0)
            return;
        IDirect3DBaseTexture9* pTexture = nullptr;
        pDevice->GetTexture(sampler.stage, &pTexture);
        m_Textures.push_back({sampler.stage, pTexture});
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
    Effect(const EffectClass& effectClass, EffectPool* pPool)
        : m_Class(effectClass), m_Program(*effectClass.program), m_Values(m_Program), m_pPool(pPool)
    {
        if (!pPool)
            return;
        pPool->AddRef();
        m_SeenVersions.resize(m_Class.sharedParameters.size());
        // Version 0 means that no effect has given a value for this name yet, so the initial value
        // of this one becomes the shared one. A value already in the pool stays, and the first
        // TakeSharedValues fetches it, because m_SeenVersions starts with zeros.
        for (const UINT nParameter : m_Class.sharedParameters)
            if (pPool->Get(m_Class.names[nParameter]->number).version == 0)
                Publish(nParameter);
    }

    ~Effect() override
    {
        m_Saved.Forget();
        if (m_pPool)
            m_pPool->Release();
    }

    HRESULT GetDesc(D3DXEFFECT_DESC* pDesc) override
    {
        if (!pDesc)
            return D3DERR_INVALIDCALL;
        *pDesc = {"", UINT(m_Program.parameters.size()), UINT(m_Program.techniques.size()), m_Program.functions};
        return D3D_OK;
    }

    D3DXHANDLE GetParameter(D3DXHANDLE pParent, UINT nIndex) override
    {
        // Parameters have no members or elements with handles of their own, so a parent always
        // gives null.
        return pParent || nIndex >= m_Class.names.size() ? nullptr : m_Class.names[nIndex];
    }

    D3DXHANDLE GetParameterByName(D3DXHANDLE pParent, const char* szName) override
    {
        const D3DXHANDLE pHandle = pParent || !szName ? nullptr : FindName(szName);
        // The name may be known from another effect only, so the handle is given out only if this
        // effect has such a parameter.
        return Find(pHandle) < 0 ? nullptr : pHandle;
    }

    HRESULT GetParameterDesc(D3DXHANDLE pHandle, D3DXPARAMETER_DESC* pDesc) override
    {
        const int nIndex = Find(pHandle);
        if (nIndex < 0 || !pDesc)
            return D3DERR_INVALIDCALL;
        const EffectParameter& parameter = m_Program.parameters[size_t(nIndex)];
        *pDesc = {};
        pDesc->Name = parameter.name.c_str();
        pDesc->Semantic = parameter.semantic.empty() ? nullptr : parameter.semantic.c_str();
        pDesc->Class = parameter.kind;
        pDesc->Type = parameter.type;
        // For a texture the value is the pointer itself, as GetValue writes it. Numbers replace
        // this below with their packed size: 4 rows in all and 4 columns make 4 * 4 * 4 = 64
        // bytes.
        pDesc->Bytes = sizeof(IDirect3DBaseTexture9*);
        if (!parameter.IsTexture()) {
            pDesc->Rows = parameter.rows;
            pDesc->Columns = parameter.columns;
            pDesc->Elements = parameter.elements;
            pDesc->Bytes = parameter.AllRows() * parameter.columns * UINT(sizeof(float));
        }
        return D3D_OK;
    }

    D3DXHANDLE GetTechnique(UINT nIndex) override { return nIndex < m_Class.techniques.size() ? m_Class.techniques[nIndex] : nullptr; }

    D3DXHANDLE GetTechniqueByName(const char* szName) override
    {
        // A null name ends the loop before the first comparison.
        for (UINT i = 0; szName && i < m_Program.techniques.size(); ++i)
            if (m_Program.techniques[i].name == szName)
                return m_Class.techniques[i];
        return nullptr;
    }

    HRESULT GetTechniqueDesc(D3DXHANDLE pHandle, D3DXTECHNIQUE_DESC* pDesc) override
    {
        if (!IsTechnique(pHandle) || !pDesc)
            return D3DERR_INVALIDCALL;
        const EffectTechnique& technique = m_Program.techniques[pHandle->number];
        *pDesc = {technique.name.c_str(), UINT(technique.passes.size()), 0};
        return D3D_OK;
    }

    /// Pass handles count through the passes of all techniques.
    D3DXHANDLE GetPass(D3DXHANDLE pTechnique, UINT nIndex) override
    {
        if (!IsTechnique(pTechnique) || nIndex >= m_Program.techniques[pTechnique->number].passes.size())
            return nullptr;
        // If the first technique has 2 passes, pass 1 of the second one gets number 2 + 1 = 3. The
        // handle names no technique, so GetPassDesc has to count the same way.
        for (UINT nBefore = 0; nBefore < pTechnique->number; ++nBefore)
            nIndex += UINT(m_Program.techniques[nBefore].passes.size());
        return InternIndex(D3DXName::Pass, nIndex);
    }

    // Undoes the count of GetPass by taking off the passes of each technique until the rest falls
    // into one. With techniques of 2 and 3 passes, number 3 becomes 3 - 2 = 1 in the second;
    // number 5 is left over and fails.
    HRESULT GetPassDesc(D3DXHANDLE pHandle, D3DXPASS_DESC* pDesc) override
    {
        if (!pHandle || pHandle->kind != D3DXName::Pass || !pDesc)
            return D3DERR_INVALIDCALL;
        UINT nIndex = pHandle->number;
        for (const EffectTechnique& technique : m_Program.techniques) {
            if (nIndex < technique.passes.size()) {
                const EffectPass& pass = technique.passes[nIndex];
                const auto function = [](const std::vector<DWORD>& words) { return words.empty() ? nullptr : words.data(); };
                *pDesc = {pass.name.c_str(), 0, function(pass.vertexShader), function(pass.pixelShader)};
                return D3D_OK;
            }
            nIndex -= UINT(technique.passes.size());
        }
        return D3DERR_INVALIDCALL;
    }

    // Tells which numbers of a float parameter's first register the shaders read, as bits with the
    // first column in bit 0. It searches the unpacked shader text of all passes of all techniques,
    // not just the chosen one. Other types and unknown handles give 0.
    UINT GetReadNumbers(D3DXHANDLE pHandle) override
    {
        const int nIndex = Find(pHandle);
        if (nIndex < 0 || m_Program.parameters[size_t(nIndex)].type != D3DXPT_FLOAT)
            return 0;
        constexpr std::string_view letters = "xyzw";
        const EffectParameter& parameter = m_Program.parameters[size_t(nIndex)];
        // A register holds four numbers, so place 21 lies in register 5 and the text looked for is
        // "d3dcF[5]".
        const std::string vector = "d3dcF[" + std::to_string(parameter.place / 4) + "]";
        UINT nRead = 0;
        const auto look = [&](const std::vector<DWORD>& words) {
            D3DShaderCode code;
            if (words.empty() || !D3DUnpackShader(words.data(), code))
                return;
            for (size_t at = code.body.find(vector); at != std::string::npos; at = code.body.find(vector, at)) {
                at += vector.size();
                // Without a component selection the whole register counts as read. Otherwise each
                // letter after the dot sets its bit until another character ends the row, so ".yz"
                // gives 2 + 4 = 6.
                if (code.body[at] != '.')
                    nRead = 15;
                else
                    while (letters.find(code.body[++at]) != std::string_view::npos)
                        nRead |= 1u << letters.find(code.body[at]);
            }
        };
        for (const EffectTechnique& technique : m_Program.techniques)
            for (const EffectPass& pass : technique.passes) {
                look(pass.vertexShader);
                look(pass.pixelShader);
            }
        // Moves the parameter's first column to bit 0 and cuts off its neighbours in the same
        // register. Two columns at place 21 start at y: 6 >> 1 is 3, and the mask 3 keeps both.
        return nRead >> parameter.place % 4 & ((1u << parameter.columns) - 1);
    }

    // Only notes the choice. Begin saves the states of the technique chosen at that time, so this
    // belongs before Begin.
    HRESULT SetTechnique(D3DXHANDLE pHandle) override
    {
        if (!IsTechnique(pHandle))
            return D3DERR_INVALIDCALL;
        m_nTechnique = pHandle->number;
        return D3D_OK;
    }

    // Starts the use of the chosen technique and, unless D3DXFX_DONOTSAVESTATE is given, saves
    // what its passes will change. No shader or state is set before BeginPass. It fails without a
    // current device or if the program has no technique.
    HRESULT Begin(UINT* pPasses, DWORD nFlags) override
    {
        m_pDevice = m_nTechnique < m_Program.techniques.size() ? D3DCurrentDevice() : nullptr;
        if (!m_pDevice)
            return D3DERR_INVALIDCALL;
        const EffectTechnique& technique = m_Program.techniques[m_nTechnique];
        if (pPasses)
            *pPasses = UINT(technique.passes.size());
        // A Begin that was not followed by End may have left saved state, which Save would
        // otherwise mix with the new one.
        m_Saved.Forget();
        m_bRestores = !(nFlags & D3DXFX_DONOTSAVESTATE);
        if (m_bRestores)
            m_Saved.Save(m_pDevice, m_Program, technique);
        m_pPass = nullptr;
        return D3D_OK;
    }

    HRESULT BeginPass(UINT nIndex) override
    {
        if (!m_pDevice || nIndex >= m_Program.techniques[m_nTechnique].passes.size())
            return D3DERR_INVALIDCALL;
        m_pPass = &m_Program.techniques[m_nTechnique].passes[nIndex];
        // The states are still in place if this same pass set them last and the count of state
        // changes has not moved since. Then only textures and registers are sent, which makes
        // repeated use of one pass cheaper.
        if (m_pPassOfStates != m_pPass || m_nStateChanges != D3DStateChanges())
            SetStates(m_Class.shaders[m_nTechnique][nIndex]);
        m_bChanged = true;   // others have drawn since
        return CommitChanges();
    }

    HRESULT CommitChanges() override
    {
        if (!m_pPass)
            return D3DERR_INVALIDCALL;
        // This must come before the test of m_bChanged, which it sets if another effect has
        // changed a shared value.
        TakeSharedValues();
        if (!std::exchange(m_bChanged, false))
            return D3D_OK;
        for (const UINT nIndex : m_pPass->samplers) {
            const EffectSampler& sampler = m_Program.samplers[nIndex];
            // A sampler without a texture parameter keeps whatever texture the device has at that
            // stage.
            if (sampler.texture >= 0)
                m_pDevice->SetTexture(sampler.stage, m_Values.GetTexture(size_t(sampler.texture)));
        }
        // TakeChange also starts a new range, so it is called only where the range is handed on.
        if (!m_pPass->vertexShader.empty())
            D3DSetShaderRegisters(m_pDevice, m_Values.GetFloats(), m_Values.GetInts(), m_Values.GetBools(), m_Values.TakeChange());
        return D3D_OK;
    }

    // The device keeps the states of the pass, so the next BeginPass may find them still valid.
    // CommitChanges fails until then.
    HRESULT EndPass() override
    {
        m_pPass = nullptr;
        return D3D_OK;
    }

    // Ends what Begin started; a second call fails because the device is cleared. The device is
    // put back only if Begin saved it.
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

    // Writes only the first number of the parameter; the others keep their values.
    HRESULT SetFloat(D3DXHANDLE pHandle, float fValue) override { return SetFloatArray(pHandle, &fValue, 1); }

    HRESULT SetFloatArray(D3DXHANDLE pHandle, const float* pValues, UINT nCount) override
    {
        return Change(pHandle, pValues, [&](const EffectParameter& parameter) { m_Values.SetPacked(parameter, pValues, nCount); });
    }

    HRESULT SetVector(D3DXHANDLE pHandle, const D3DXVECTOR4* pVector) override { return SetVectorArray(pHandle, pVector, 1); }

    HRESULT SetVectorArray(D3DXHANDLE pHandle, const D3DXVECTOR4* pVectors, UINT nCount) override
    {
        // Each vector fills one row, and a parameter with three columns ignores w. The address is
        // taken inside the function, which Change calls only after it has refused a null pointer.
        return Change(pHandle, pVectors, [&](const EffectParameter& parameter) { m_Values.SetRows(parameter, &pVectors->x, nCount, 4); });
    }

    HRESULT SetMatrix(D3DXHANDLE pHandle, const D3DXMATRIX* pMatrix) override { return SetMatrixArray(pHandle, pMatrix, 1); }

    HRESULT SetMatrixArray(D3DXHANDLE pHandle, const D3DXMATRIX* pMatrices, UINT nCount) override
    {
        return Change(pHandle, pMatrices, [&](const EffectParameter& parameter) { m_Values.SetMatrices(parameter, pMatrices, nCount); });
    }

    // Null is allowed and clears the texture. The device sees the new one at the next
    // CommitChanges or BeginPass.
    HRESULT SetTexture(D3DXHANDLE pHandle, IDirect3DBaseTexture9* pTexture) override
    {
        const int nIndex = Find(pHandle);
        if (nIndex < 0 || !m_Program.parameters[size_t(nIndex)].IsTexture())
            return D3DERR_INVALIDCALL;
        m_Values.SetTexture(size_t(nIndex), pTexture);
        m_bChanged = true;
        if (m_pPool && m_Program.parameters[size_t(nIndex)].shared)
            Publish(UINT(nIndex));
        return D3D_OK;
    }

    // Copies numbers packed and in the parameter's own type, as many as fit into the buffer. A
    // texture is returned with a reference added, which the caller has to release.
    HRESULT GetValue(D3DXHANDLE pHandle, void* pData, UINT nBytes) override
    {
        const int nIndex = Find(pHandle);
        if (nIndex < 0 || !pData)
            return D3DERR_INVALIDCALL;
        // Another effect may have changed a shared value since the last pass, so the pool is asked
        // first.
        TakeSharedValues();
        const EffectParameter& parameter = m_Program.parameters[size_t(nIndex)];
        if (!parameter.IsTexture()) {
            m_Values.GetPacked(parameter, static_cast<DWORD*>(pData), nBytes / sizeof(DWORD));
            return D3D_OK;
        }
        IDirect3DBaseTexture9* pTexture = m_Values.GetTexture(size_t(nIndex));
        if (nBytes < sizeof(pTexture))
            return D3DERR_INVALIDCALL;
        if (pTexture)
            pTexture->AddRef();
        *static_cast<IDirect3DBaseTexture9**>(pData) = pTexture;
        return D3D_OK;
    }

private:
    /// The parameter of that name, or -1.
    int Find(D3DXHANDLE pHandle) const
    {
        // A name that got its number after this class was built can lie beyond the table, hence
        // the check of the size.
        return pHandle && pHandle->kind == D3DXName::Parameter && pHandle->number < m_Class.parameters.size()
                   ? m_Class.parameters[pHandle->number]
                   : -1;
    }

    bool IsTechnique(D3DXHANDLE pHandle) const
    {
        return pHandle && pHandle->kind == D3DXName::Technique && pHandle->number < m_Program.techniques.size();
    }

    // The common path of all setters of numbers: it checks handle, pointer and kind, lets `write`
    // store the values, and then marks them for the next CommitChanges. The order matters, because
    // Publish reads the shared value back from m_Values.
    template <typename Write>
    HRESULT Change(D3DXHANDLE pHandle, const void* pValues, Write write)
    {
        const int nIndex = Find(pHandle);
        if (nIndex < 0 || !pValues || m_Program.parameters[size_t(nIndex)].IsTexture())
            return D3DERR_INVALIDCALL;
        const EffectParameter& parameter = m_Program.parameters[size_t(nIndex)];
        write(parameter);
        m_bChanged = true;
        if (m_pPool && parameter.shared)
            Publish(UINT(nIndex));
        return D3D_OK;
    }

    /// All that the pass sets apart from its values. The device keeps it until someone changes a state.
    void SetStates(const PassShaders& shaders)
    {
        m_pDevice->SetVertexShader(shaders.vertex);
        m_pDevice->SetPixelShader(shaders.pixel);
        for (const EffectRenderState& state : m_pPass->states)
            m_pDevice->SetRenderState(state.type, state.value);
        for (const UINT nSampler : m_pPass->samplers)
            for (const EffectSamplerState& state : m_Program.samplers[nSampler].states)
                m_pDevice->SetSamplerState(m_Program.samplers[nSampler].stage, state.type, state.value);
        // The count is read after the calls above, so that the changes made here are not taken for
        // those of someone else.
        m_pPassOfStates = m_pPass;
        m_nStateChanges = D3DStateChanges();
    }

    /// Gives the pool this effect's value.
    void Publish(UINT nIndex)
    {
        EffectPool::Value& value = m_pPool->Get(m_Class.names[nIndex]->number);
        const EffectParameter& parameter = m_Program.parameters[nIndex];
        if (parameter.IsTexture()) {
            IDirect3DBaseTexture9* pTexture = m_Values.GetTexture(nIndex);
            // The new reference is added before the old one is released, as both may be the same
            // texture.
            if (pTexture)
                pTexture->AddRef();
            if (value.texture)
                value.texture->Release();
            value.texture = pTexture;
        } else {
            // The whole value is published, even if a setter wrote only a part of it. A parameter
            // of 4 rows and 3 columns gives 12 numbers.
            value.numbers.resize(size_t(parameter.AllRows()) * parameter.columns);
            m_Values.GetPacked(parameter, value.numbers.data(), value.numbers.size());
        }
        m_pPool->MarkChanged(value);
    }

    // Fetches the shared values that have changed since the last call. The pool's own version
    // answers the common case of no change at once; after that the version of each value decides.
    // A value this effect published itself is fetched once too.
    void TakeSharedValues()
    {
        if (!m_pPool || m_nSeenVersion == m_pPool->GetVersion())
            return;
        m_nSeenVersion = m_pPool->GetVersion();
        for (size_t i = 0; i < m_SeenVersions.size(); ++i) {
            const UINT nIndex = m_Class.sharedParameters[i];
            const EffectPool::Value& value = m_pPool->Get(m_Class.names[nIndex]->number);
            if (m_SeenVersions[i] == value.version)
                continue;
            m_SeenVersions[i] = value.version;
            m_bChanged = true;
            if (m_Program.parameters[nIndex].IsTexture())
                m_Values.SetTexture(nIndex, value.texture);
            else
                m_Values.CopyFrom(m_Program.parameters[nIndex], value.numbers);
        }
    }

    const EffectClass& m_Class;
    const EffectProgram& m_Program;
    EffectValues m_Values;
    // Null without a pool; otherwise referenced from the constructor to the destructor.
    EffectPool* m_pPool;
    bool m_bChanged = true;   // values that the pass has not sent yet
    UINT m_nSeenVersion = 0;
    std::vector<UINT> m_SeenVersions;   // of the shared parameters

    // Starts with the first technique, so Begin works without SetTechnique.
    UINT m_nTechnique = 0;
    IDirect3DDevice9* m_pDevice = nullptr;         // between Begin and End
    const EffectPass* m_pPass = nullptr;           // between BeginPass and EndPass
    const EffectPass* m_pPassOfStates = nullptr;   // whose states the device had when it counted m_nStateChanges
    uint64_t m_nStateChanges = 0;
    SavedState m_Saved;
    bool m_bRestores = false;
};

// The callers have checked the pointers and cleared the results. `pPool` must be null or come from
// D3DXCreateEffectPool, because it is cast to EffectPool without a check.
HRESULT CreateEffect(IDirect3DDevice9* pDevice, std::string_view text, const char* szFileName, const D3DXMACRO* pMacros,
                     ID3DXInclude* pInclude, ID3DXEffectPool* pPool, ID3DXEffect** ppEffect, ID3DXBuffer** ppErrors)
{
    std::string errorText;
    const auto program = CompileEffect(text, szFileName, pMacros, pInclude, errorText);
    if (!program) {
        // The length plus one takes in the closing zero, so the buffer can be read as a C string.
        if (ppErrors)
            *ppErrors = new ID3DXBuffer(std::vector<BYTE>(errorText.c_str(), errorText.c_str() + errorText.size() + 1));
        return E_FAIL;
    }
    *ppEffect = new Effect(FindClass(program, pDevice), static_cast<EffectPool*>(pPool));
    return D3D_OK;
}

}

HRESULT D3DXCreateEffect(IDirect3DDevice9* pDevice, const void* pText, UINT nBytes, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, DWORD,
                         ID3DXEffectPool* pPool, ID3DXEffect** ppEffect, ID3DXBuffer** ppErrors)
{
    // Cleared before the checks, so that a caller never finds an old pointer there, even after an
    // invalid call.
    if (ppErrors)
        *ppErrors = nullptr;
    if (!pDevice || !pText || !ppEffect)
        return D3DERR_INVALIDCALL;
    *ppEffect = nullptr;
    return CreateEffect(pDevice, {static_cast<const char*>(pText), nBytes}, "effect", pMacros, pInclude, pPool, ppEffect, ppErrors);
}

HRESULT D3DXCreateEffectFromFileA(IDirect3DDevice9* pDevice, const char* szName, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, DWORD,
                                  ID3DXEffectPool* pPool, ID3DXEffect** ppEffect, ID3DXBuffer** ppErrors)
{
    if (ppErrors)
        *ppErrors = nullptr;
    if (!pDevice || !szName || !ppEffect)
        return D3DERR_INVALIDCALL;
    *ppEffect = nullptr;
    std::string text;
    if (!ReadEffectFile(szName, text))
        return D3DERR_NOTFOUND;
    // Resolves includes if the caller brings no handler of its own. It lives on the stack, which
    // is enough because it is used only while CreateEffect compiles.
    FolderInclude beside(szName);
    return CreateEffect(pDevice, text, szName, pMacros, pInclude ? pInclude : &beside, pPool, ppEffect, ppErrors);
}

// Each effect created with the pool adds its own reference, so the caller may release the pool
// while effects still use it.
HRESULT D3DXCreateEffectPool(ID3DXEffectPool** ppPool)
{
    if (!ppPool)
        return D3DERR_INVALIDCALL;
    *ppPool = new EffectPool;
    return D3D_OK;
}
