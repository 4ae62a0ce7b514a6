#pragma once

#include <array>
#include <string>
#include <vector>
#include "d3d9.h"
#include "d3dx9.h"
#include "twcomptr.h"

struct TwShaderParameter;

const int TW_MAX_TECHNIQUE = 8;

/// Values of materials that artists edit; skin files hold these numbers.
enum TwParameterCode
{
    TW_PARAM_UNKNOWN = 32,
    TW_PARAM_MATERIAL_AMBIENT = 33,
    TW_PARAM_MATERIAL_DIFFUSE = 34,
    TW_PARAM_MATERIAL_SPECULAR = 35,
    TW_PARAM_SPECULAR_POWER = 36,
    TW_PARAM_BUMP_POWER = 37,
    TW_PARAM_REFLECT_POWER = 38,
    TW_PARAM_UV_POSITION = 39,
    TW_PARAM_UV_ROTATION = 40,
    TW_PARAM_UV_SCALE = 41,
    TW_PARAM_MORPH_WEIGHT = 42,
    TW_PARAM_FX_CUSTOM0 = 43,
    TW_PARAM_FX_CUSTOM3 = 46,
    TW_PARAM_NOISE_POWER = 47,
    TW_PARAM_WATER_SPEED = 48
};

/// An editable value of a material, as the tools list it.
struct CUSTOM_PARAMETER_INFO
{
    char szName[32];
    int nCode;
    float fValue[16];
};

/// A compiled effect file with the bindings through which the engine feeds it without knowing its contents.
class CTwMaterial
{
public:
    struct CustomParameter
    {
        D3DXHANDLE hParameter;
        int nCode;
    };

    CTwMaterial() = default;
    virtual ~CTwMaterial() = default;
    CTwMaterial(const CTwMaterial&) = delete;
    CTwMaterial& operator=(const CTwMaterial&) = delete;

    /// 0 on success, else the failing result of the compile. A loaded material starts with one reference.
    int Load(const char* szPath, bool bBind);
    /// Finds the bindings of a material that was loaded without them.
    void Bind();
    /// Compiles the file again; whoever refers to the material keeps it. After a failure nothing is drawn with it.
    int Reload();
    void Clear();
    void AddRef() { ++m_nReferences; }
    int Release();
    bool IsLoaded() const { return m_pEffect != nullptr; }
    /// An effect may be without any technique while it is being written.
    bool CanDraw() const { return m_pEffect && m_EffectDesc.Techniques > 0; }
    const char* GetPath() const { return m_Path.c_str(); }
    void SetPath(const char* szPath);
    const char* GetFileName() const;

    /// Loads an effect of the engine's own into a kernel slot; -1 when it is missing.
    static int LoadFromDataFolder(const char* szName, bool bBind);

    static void CreateEffectPool();
    static void ReleaseSharedData();

    /// Makes the programs of all techniques for the device's present states. Else their first draw does, and halts the picture.
    void LinkPrograms();

    int GetTechniqueIndex(int nTechnique) const;
    /// The technique "Instanced" draws many rigid copies at once; -1: the effect has none.
    int GetInstancingTechnique() const { return m_nInstancingTechnique; }
    const std::vector<D3DXSEMANTIC>& GetTechniqueSemantics(int nTechnique) const;
    int GetTechniqueSemanticCount(int nTechnique) const { return int(m_Semantics[nTechnique].size()); }

    // One draw: begin, pass, values, commit, draw, end pass, end.
    void BeginMaterial(int nTechnique, DWORD nFlags);
    void BeginPass(int nPass)
    {
        if (m_pEffect)
            m_pEffect->BeginPass(nPass);
    }
    void CommitChanges()
    {
        if (m_pEffect)
            m_pEffect->CommitChanges();
    }
    void EndPass()
    {
        if (m_pEffect)
            m_pEffect->EndPass();
    }
    void EndMaterial()
    {
        m_bDrawn = true;
        if (m_pEffect)
            m_pEffect->End();
    }
    int GetCurrentTechnique() const { return m_nTechnique; }
    /// The world transform of the draw in progress.
    void SetWorldMatrix(const D3DXMATRIX& matrix);
    const D3DXMATRIX& GetWorldMatrix() const { return m_World; }
    const D3DXMATRIX& GetWorldViewMatrix() const { return m_WorldView; }

    /// Sets all parameters that the engine knows, and returns how many there are.
    int ApplySharedParameters();
    bool SetWorldMatrixArray(const D3DXMATRIX* pMatrices, int nCount);
    /// nIndex is an index into the custom list; the value is that of a CTwMaterialParam.
    void ApplyEditableParameter(int nIndex, const void* pValue);

    D3DXHANDLE GetParameterByName(const char* szName) const;   // 0 when absent
    void SetTexture(D3DXHANDLE hParameter, IDirect3DBaseTexture9* pTexture);
    void SetTextureByIndex(D3DXHANDLE hParameter, int nSlot);
    void SetVector(D3DXHANDLE hParameter, const D3DXVECTOR4* pVector);
    void SetVectorArray(D3DXHANDLE hParameter, const D3DXVECTOR4* pVectors, int nCount);
    void SetMatrix(D3DXHANDLE hParameter, const D3DXMATRIX* pMatrix);
    void SetMatrixArray(D3DXHANDLE hParameter, const D3DXMATRIX* pMatrices, int nCount);
    void SetFloat(D3DXHANDLE hParameter, float fValue);
    void SetFloatArray(D3DXHANDLE hParameter, const float* pValues, int nCount);

    int GetSamplerCount() const { return int(m_Samplers.size()); }
    int GetSamplerType(int nSampler) const;   // 0 plain, 1 cube, 2 volume
    /// Stands for the sampler's name, also when the effect is compiled anew.
    D3DXHANDLE GetSamplerHandle(int nSampler) const { return m_Samplers[nSampler].hParameter; }
    /// Sets the textures of all samplers: one slot of the kernel for each.
    void SetSamplerTextures(const int* pSlots);
    /// The n-th texture of the effect file, those that the engine sets included.
    const char* GetSamplerName(int nTexture) const;
    /// Which of the effect file's textures a sampler reads; -1: no such sampler.
    int GetSamplerTexture(int nSampler) const { return nSampler >= 0 && nSampler < GetSamplerCount() ? m_Samplers[nSampler].nTexture : -1; }

    static int GetCustomParameterCode(const char* szName);
    const std::vector<CustomParameter>& GetCustomParameterTable() const { return m_Customs; }
    int FindCustomParameter(int nCode) const;   // -1 and a report when there is none
    void GetCustomParameterDefault(int nCode, void* pOut) const;
    /// false: the effect file declares it, but another value shows nothing. Of colours, opacity doesn't count.
    bool ShowsCustomParameter(int nCode) const;
    int GetCustomParameterList(std::vector<CUSTOM_PARAMETER_INFO>& list) const;

    /// While it lives, camera, light and time stay as they are, so that each effect takes them but once.
    class Scene
    {
    public:
        Scene() { s_nScene = ++s_nLastScene; }
        ~Scene() { s_nScene = 0; }
        Scene(const Scene&) = delete;
        Scene& operator=(const Scene&) = delete;
    };

private:
    template <class SetValue>
    struct SharedParameter
    {
        D3DXHANDLE hParameter;
        SetValue* pfnSet;
    };
    struct Sampler
    {
        int nTexture;   // place among all textures of the effect
        D3DXHANDLE hParameter;
        int nKind;
    };

    void BindParameters();
    void BindTechniques();
    void BindTexture(D3DXHANDLE hParameter, const char* szSemantic, int nTexture);

    static TwComPtr<ID3DXEffectPool> s_pEffectPool;
    static DWORD s_nScene;   // 0: none
    static DWORD s_nLastScene;

    std::string m_Path;
    TwComPtr<ID3DXEffect> m_pEffect;
    D3DXEFFECT_DESC m_EffectDesc{};
    bool m_bBind = false;
    std::vector<D3DXSEMANTIC> m_Semantics[TW_MAX_TECHNIQUE];
    D3DXHANDLE m_hWorldMatrixArray = nullptr;
    D3DXMATRIX m_World{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_WorldView = m_World;
    int m_nTechnique = 0;
    int m_nInstancingTechnique = -1;
    std::vector<SharedParameter<void(ID3DXEffect&, D3DXHANDLE, const CTwMaterial&)>> m_OfObject;
    std::vector<SharedParameter<void(ID3DXEffect&, D3DXHANDLE)>> m_OfScene;
    DWORD m_nScene = 0;   // whose camera, light and time the effect has
    std::vector<CustomParameter> m_Customs;
    std::vector<std::array<float, 16>> m_OwnValues;   // of the same parameters, as the file has them
    bool m_bDrawn = false;                            // the effect has the values of one object: they are nobody's default
    std::vector<Sampler> m_Samplers;
    int m_nReferences = 0;
};

/// A technique's pass, begun for as long as the object lives.
class CTwMaterialPass
{
public:
    CTwMaterialPass(CTwMaterial& material, int nTechnique) : m_Material(material)
    {
        m_Material.BeginMaterial(nTechnique, 0);
        m_Material.BeginPass(0);
    }
    ~CTwMaterialPass()
    {
        m_Material.EndPass();
        m_Material.EndMaterial();
    }
    CTwMaterialPass(const CTwMaterialPass&) = delete;
    CTwMaterialPass& operator=(const CTwMaterialPass&) = delete;

private:
    CTwMaterial& m_Material;
};

/// A vertex declaration of the kernel's slots. The kernel frees it once nobody holds it.
class CTwVertexDeclaration
{
public:
    CTwVertexDeclaration() = default;
    virtual ~CTwVertexDeclaration() = default;
    CTwVertexDeclaration(const CTwVertexDeclaration&) = delete;
    CTwVertexDeclaration& operator=(const CTwVertexDeclaration&) = delete;

    HRESULT Create(const D3DVERTEXELEMENT9* pElements);
    /// Makes the declaration anew from its elements, after the device was recreated.
    void Recreate();
    HRESULT CreateDeclaration(const D3DVERTEXELEMENT9* pElements);
    void ReleaseDeclaration() { m_pDeclaration.reset(); }
    void AddRef() { ++m_nReferences; }
    int Release();
    int GetRefCount() const { return m_nReferences; }
    bool IsSame(const D3DVERTEXELEMENT9* pElements) const;
    IDirect3DVertexDeclaration9* GetDeclaration() const { return m_pDeclaration.get(); }

private:
    LONG m_nReferences = 0;
    TwComPtr<IDirect3DVertexDeclaration9> m_pDeclaration;
    std::vector<D3DVERTEXELEMENT9> m_Elements;
};
