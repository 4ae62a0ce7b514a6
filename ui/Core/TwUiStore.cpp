#include "TwUiStore.h"

#include "TwUiButton.h"
#include "TwUiClassIDManager.h"
#include "TwUiFontAttrManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiSlider.h"
#include "TwUiSystem.h"
#include "tpGrammer.h"
#include "twfilestream.h"

#include <algorithm>
#include <cstring>
#include <set>

namespace {

/// The lines of a window's block. Each is indented by one tab for each ancestor.
class Writer
{
public:
    std::string Text = "UI_VERSION(\"v0.001\")\n\n";

    void WriteTree(TwUiWindow* pWindow)
    {
        // A class stands in a file once, even when it has several windows.
        if (!m_Written.insert(pWindow->m_hClass).second)
            return;
        WriteHeader(pWindow);
        WriteValues(pWindow);
        if (!pWindow->m_children.empty()) {
            Text += '\n';
            Line("\tATTACH");
            Line("\t{");
            for (const TwUiWindow* p : pWindow->m_children)
                Line("\t\tADDITEM = CLASSID(" + Numbers({p->m_hClass}) + "), POS(" + Numbers({p->m_nX, p->m_nY}) + ")");
            Line("\t}\n");
            m_Indent += '\t';
            for (TwUiWindow* pChild : pWindow->m_children)
                if (!HasOwnWindow(pChild))
                    WriteTree(pChild);
            m_Indent.pop_back();
        }
        Line("}\n");
    }

private:
    /// A layer in a layer also stands on its own, where it has its controls.
    static bool HasOwnWindow(const TwUiWindow* pChild)
    {
        const std::vector<TwUiWindow*> windows = TwUiSystem::GetInstance()->CopyWindowList();
        return pChild->m_nType == TwUiTYPE_LAYER &&
               std::any_of(windows.begin(), windows.end(), [=](const TwUiWindow* p) { return p->m_hClass == pChild->m_hClass; });
    }

    static std::string Numbers(std::initializer_list<int> values)
    {
        std::string text;
        for (const int nValue : values)
            text += (text.empty() ? "" : ", ") + std::to_string(nValue);
        return text;
    }
    void Line(const std::string& text) { Text += m_Indent + text + '\n'; }
    void Value(const char* szName, std::initializer_list<int> values) { Line('\t' + std::string(szName) + " = " + Numbers(values)); }
    void Optional(const char* szName, int nValue)
    {
        if (nValue != -1)
            Value(szName, {nValue});
    }
    void States(const char* szName, const int (&pValues)[TwUiSTATE_COUNT])
    {
        if (pValues[0] != -1 || pValues[1] != -1 || pValues[2] != -1)
            Line('\t' + std::string(szName) + ": " + Numbers({pValues[0], pValues[1], pValues[2]}));
    }

    void WriteHeader(const TwUiWindow* pWindow)
    {
        static constexpr const char* keywords[] = {"LAYER", "BUTTON", "LISTBOX", "LISTCTRL", "TEXT", "IMAGE", "SLIDER", "CHECKBUTTON"};
        int nType = pWindow->m_nType;
        if (nType == TwUiTYPE_BUTTON || nType == TwUiTYPE_CHECKBUTTON)
            nType = static_cast<const TwUiButton*>(pWindow)->m_nMode == 1 ? TwUiTYPE_CHECKBUTTON : TwUiTYPE_BUTTON;
        Line(std::string(keywords[nType]) + " (\"" + tpGrammer::Quote(g_UiClassID.GetName(pWindow->m_hClass)) + "\")");
        Line("{");
    }

    void WriteValues(const TwUiWindow* pWindow)
    {
        Value("CLASSID", {pWindow->m_hClass});
        if (pWindow->m_nType == TwUiTYPE_LAYER)
            Value("POS", {pWindow->m_nX, pWindow->m_nY});
        Value("SIZE", {pWindow->m_nWidth, pWindow->m_nHeight});
        Value("ATTRIBUTE", {int(pWindow->m_dwStyle)});
        switch (pWindow->m_nType) {
        case TwUiTYPE_LAYER:
            WritePicture(pWindow);
            break;
        case TwUiTYPE_BUTTON:
        case TwUiTYPE_CHECKBUTTON:
            WriteButton(static_cast<const TwUiButton*>(pWindow));
            break;
        case TwUiTYPE_LISTBOX:
            WriteListBox(static_cast<const TwUiListBox*>(pWindow));
            break;
        case TwUiTYPE_LISTCTRL:
            WriteListCtrl(static_cast<const TwUiListCtrl*>(pWindow));
            break;
        case TwUiTYPE_TEXT:
            Optional("TEXTID", pWindow->m_nTextID);
            WriteFont(pWindow);
            break;
        case TwUiTYPE_IMAGECTRL:
            WriteImage(static_cast<const TwUiImageCtrl*>(pWindow));
            break;
        case TwUiTYPE_SLIDER:
            WriteSlider(static_cast<const TwUiSlider*>(pWindow));
            break;
        }
    }

    void WritePicture(const TwUiWindow* pWindow)
    {
        Value("IMAGE_MODE", {pWindow->m_nImageMode});
        States("UV_MODE", pWindow->m_nUV);
        States("BLOCK_MODE", pWindow->m_nBlock);
    }

    void WriteTextPlace(const TwUiWindow* pWindow)
    {
        if (pWindow->m_nTextPosX != 0 || pWindow->m_nTextPosY != 0)
            Value("TEXTPOS", {pWindow->m_nTextPosX, pWindow->m_nTextPosY});
        WriteFont(pWindow);
    }

    void WriteFont(const TwUiWindow* pWindow)
    {
        std::string names;
        bool bAny = false;
        for (const int nAttr : pWindow->m_nFontAttr) {
            const char* szName = g_UiFontAttr.GetAttrName(nAttr);
            bAny |= std::strcmp(szName, "FA_DEFAULT") != 0;
            names += (names.empty() ? "\"" : ", \"") + tpGrammer::Quote(szName) + '"';
        }
        if (bAny)
            Line("\tFONTATTRID = " + names);
    }

    void WriteButton(const TwUiButton* pButton)
    {
        Optional("GROUP", pButton->m_nGroup);
        Value("CHECK", {pButton->m_bChecked});
        WritePicture(pButton);
        Optional("TEXTID", pButton->m_nTextID);
        WriteTextPlace(pButton);
    }

    void WriteItems(const std::vector<TwUiClassItem::ListItem>& items)
    {
        if (items.empty())
            return;
        Line("\tVALUE");
        Line("\t{");
        for (const auto& [nTextID, nData] : items)
            Line("\t\tLISTITEM = TEXTID(" + Numbers({nTextID}) + "), DATA(" + Numbers({nData}) + ")");
        Line("\t}");
    }

    void WriteListBox(const TwUiListBox* pList)
    {
        Value("LINE", {pList->m_nLine});
        Value("SHOW_SELBOX", {pList->m_bShowSelBox});
        Value("IMAGE_MODE", {pList->m_nImageMode});
        States("SELBOX_UV_MODE", pList->m_nSelBoxUV);
        States("UV_MODE", pList->m_nUV);
        States("BLOCK_MODE", pList->m_nBlock);
        States("SELBOX_BLOCK_MODE", pList->m_nSelBoxBlock);
        WriteTextPlace(pList);
        WriteItems(pList->m_vecClassItem);
    }

    void WriteListCtrl(const TwUiListCtrl* pList)
    {
        Value("LBTYPE", {pList->m_nLbType});
        Value("COLUMN", {pList->m_nColumn});
        Value("LINE", {pList->m_nLine});
        Value("SHOW_SELBOX", {pList->m_bShowSelBox});
        WritePicture(pList);
        WriteTextPlace(pList);
        WriteItems(pList->m_vecClassItem);
    }

    void WriteImage(const TwUiImageCtrl* pImage)
    {
        const RECT& uv = pImage->m_rcUV;
        WritePicture(pImage);
        Line("\tFILE_NAME = \"" + tpGrammer::Quote(pImage->m_szFileName) + '"');
        Value("FILE_LOCAL", {pImage->m_bLocal});
        Value("UV", {int(uv.left), int(uv.top), int(uv.right), int(uv.bottom)});
        Value("REALSIZE", {pImage->m_bRealSize});
        Value("REVERSE", {pImage->m_bReverse});
        Value("ROTATE", {pImage->m_nRotate});
    }

    void WriteSlider(const TwUiSlider* pSlider)
    {
        Value("SDTYPE", {pSlider->m_nSdType});
        Value("SDOTYPE", {pSlider->m_nSdOrientation});
        Value("RANGE", {pSlider->m_nMinRange, pSlider->m_nMaxRange});
        Value("BAR_SIZE", {pSlider->m_nBarWidth, pSlider->m_nBarHeight});
        Value("IMAGE_MODE", {pSlider->m_nImageMode});
        States("BAR_UV ", pSlider->m_nBarUV);
        Optional("SD_LINE_UV", pSlider->m_nLineUV);
        Optional("SD_BASE_UV", pSlider->m_nBaseUV);
        States("BAR1_UV ", pSlider->m_nBar1UV);
        States("BAR2_UV ", pSlider->m_nBar2UV);
        WriteTextPlace(pSlider);
    }

    std::string m_Indent;
    std::set<int> m_Written;
};

}

std::string TwUiStore::GetText()
{
    Writer writer;
    std::vector<TwUiWindow*> windows = TwUiSystem::GetInstance()->CopyWindowList();
    // Readers know no order of layers. The one on the screen changes with every click.
    std::stable_sort(windows.begin(), windows.end(), [](const TwUiWindow* a, const TwUiWindow* b) { return a->m_hClass > b->m_hClass; });
    for (TwUiWindow* pWindow : windows)
        writer.WriteTree(pWindow);
    return writer.Text;
}

bool TwUiStore::Save(const char* szPath) { return tpGrammer::SaveText(szPath, GetText()); }
