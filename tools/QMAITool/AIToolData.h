#pragma once
#include "AIFunctionData.h"
#include <memory>

class CAIUnitData;
class CParser;

constexpr int MAX_DESCRIPTION = 4095;   // bytes that a script holds
constexpr int MAX_SCRIPT_NAME = 31;     // bytes that a map holds of its file's name

/// One AI element of a unit: a script file that calls AI functions.
class CAIElementData
{
public:
    explicit CAIElementData(CAIUnitData* pOwner) : m_pOwner(pOwner) {}

    /// Bytes of the longest name for a script of that unit.
    static int GetNameLimit(const CAIUnitData& unit);

    /// Names a new element, or renames it with its file. false: the file cannot be moved, or the name fits no file; all stays.
    bool SetName(const char* szName);
    /// Marks changes, for the next save and in the list of units.
    void SetModified(bool bModified);
    bool IsModified() const { return m_bModified; }

    CAIFunctionData* FindFunction(const char* szFileName) const;   // the first call of it; null: none
    bool AddFunction(const char* szFileName);                      // false: the element calls it already
    bool RemoveFunction(const CAIFunctionData* pFunction);
    void MoveFunction(const CAIFunctionData* pFunction, int nDirection);   // -1 towards the front, 1 towards the back

    /// Writes a new script from the template.
    bool WriteNew();
    /// Reads description, calls and values from a script of the unit's folder. The reason of a failure is in GetError.
    bool Load(const char* szFileName);
    /// Rewrites these parts in the script and leaves its other lines as they are. The user is told of a failure.
    bool Save();
    const std::string& GetError() const { return m_strError; }   // empty: none; else nothing in the script can be edited
    /// Who names the script, a line each: the game and maps.
    std::string GetUsers() const;

    CAIUnitData* m_pOwner;
    std::string m_strName;
    std::string m_strDescription;   // CR LF between its lines; at most MAX_DESCRIPTION can be typed
    std::string m_strPath;
    std::vector<std::unique_ptr<CAIFunctionData>> m_Functions;   // in the order of their calls

private:
    void ReadCalls(std::string_view text, CParser& parser, const std::vector<std::string>& includes);
    std::string RewriteScript(const std::string& old) const;

    bool m_bModified = false;
    std::string m_strScript;             // as the file had it when it was read or saved
    std::string m_strSavedDescription;   // as the file has it
    std::string m_strCallsNote;          // comments before the first call
    std::string m_strError;
};

/// The names of all scripts of units.
std::vector<std::string> FindUnitScripts();

/// A unit of the unit table with its elements.
class CAIUnitData
{
public:
    explicit CAIUnitData(const char* szName) : m_strName(szName) {}

    void LoadElements(const std::vector<std::string>& scripts = FindUnitScripts());   // its own of them
    CAIElementData* FindElement(const char* szName) const;                            // null: none
    bool CreateElement(const char* szName, const char* szDescription);
    /// Deletes the element's file too.
    bool RemoveElement(const char* szName);
    bool IsModified() const;
    void ShowModified() const;   // in the list of units

    std::string m_strName;
    std::vector<std::unique_ptr<CAIElementData>> m_Elements;
};

/// All units that the tool edits.
class CAIToolData
{
public:
    static CAIToolData* GetInstance();   // made at the first call
    static void DestroyInstance();

    CAIUnitData* FindUnit(const char* szName) const;
    /// With its elements among these scripts. false: there is one of that name.
    bool AddUnit(const char* szName, const std::vector<std::string>& scripts = FindUnitScripts());
    /// Names the calls whose functions have got more parameters since, and completes them if the user agrees.
    void OfferMissingValues();
    void SaveModified();

    std::vector<std::unique_ptr<CAIUnitData>> m_Units;

private:
    CAIToolData() = default;
    static std::unique_ptr<CAIToolData> s_pInstance;
};

constexpr const char* UNIT_FOLDER = ".\\Data\\AI\\Unit\\";
