#pragma once

#include "TwUiClassItem.h"
#include "tpGrammer.h"

#include <map>
#include <memory>

class TwUiWindow;

/// Reads layout files and builds windows from the classes that they describe. Classes of several files add up; the first of two
/// with the same id stays.
class TwUiLoader
{
public:
    TwUiLoader() = default;
    virtual ~TwUiLoader();
    TwUiLoader(const TwUiLoader&) = delete;
    TwUiLoader& operator=(const TwUiLoader&) = delete;

    /// Errors in the file are traced with their lines and skipped.
    virtual bool LoadFile(const char* szPath);
    virtual void Clear();
    /// The line of the first error in the file that was loaded last; 0: there was none.
    int GetErrorLine() const { return m_nErrorLine; }

    /// Builds the layer class into the caller's new layer. -1, -1: where the class says. Children stand where it says in any case.
    virtual void BuildLayer(TwUiWindow* pLayer, int hClass, int x, int y);
    virtual TwUiWindow* CreateLayer(int hClass, int x, int y);   // null: no such layer class

    virtual TwUiClassItem* GetClass(int hClass);   // null: unknown
    const std::map<int, TwUiClassItem*>& GetClasses() const { return m_Classes; }

private:
    void ReadClass(int nHeader, int nDepth);
    void ReadAttachList(TwUiClassItem& item);
    void ReadItems(TwUiClassItem& item);
    bool ReadLine(TwUiClassItem& item, int nPattern, unsigned nBlock);
    void ReportError(const char* szText);
    void BuildChildren(TwUiWindow* pLayer, const TwUiClassItem& item);

    std::map<int, TwUiClassItem*> m_Classes;   // owned
    std::unique_ptr<tpGrammer> m_pGrammar;
    std::string m_Path;   // of the file being read, until its first error
    int m_nErrorLine = 0;
};
