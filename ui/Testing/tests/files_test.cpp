/*
 * Checks that layouts, class ids, pictures, font attributes and texts come through loading,
 * editing, merging and saving unchanged where they should, and that broken files don't stop the
 * program. The sample texts at the top are written to a test folder by the fixture, which loads
 * the global id and font tables before a test body runs; the picture table is loaded by the tests
 * that need it. For layouts, Open reads a file into the loader and makes windows from it, the
 * store saves the loaded description again, and the result is compared as text. The merge tests
 * work on copies of a table: a common base, the program's own state and the state now in the file.
 * The last tests feed in stored files, randomly damaged ones and the starter menus.
 */
#include "TextTable.h"
#include "TwUiClassIDManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiSlider.h"
#include "TwUiUVManager.h"
#include "testing/savedfile.h"
#include "uifixture.h"

#include <algorithm>
#include <functional>
#include <random>

namespace {

/// Every kind of block and line, as the store writes them.
const char* const ALL_OF_IT = R"(UI_VERSION("v0.001")

LAYER ("Main")
{
	CLASSID = 1048576
	POS = 10, 20
	SIZE = 600, 400
	ATTRIBUTE = 3
	IMAGE_MODE = 1
	UV_MODE: -1, 5, -1
	BLOCK_MODE: 7, 8, 9

	ATTACH
	{
		ADDITEM = CLASSID(1052673), POS(20, 30)
		ADDITEM = CLASSID(1077249), POS(20, 70)
		ADDITEM = CLASSID(1056769), POS(200, 30)
		ADDITEM = CLASSID(1060865), POS(200, 150)
		ADDITEM = CLASSID(1064961), POS(20, 110)
		ADDITEM = CLASSID(1069057), POS(20, 150)
		ADDITEM = CLASSID(1073153), POS(20, 260)
	}

	BUTTON ("Start")
	{
		CLASSID = 1052673
		SIZE = 100, 30
		ATTRIBUTE = 3
		GROUP = 2
		CHECK = 1
		IMAGE_MODE = 1
		UV_MODE: 1, 2, 3
		TEXTID = 12
		TEXTPOS = 4, -2
		FONTATTRID = "FA_BIG", "FA_DEFAULT", "FA_DEFAULT"
	}

	CHECKBUTTON ("Tick")
	{
		CLASSID = 1077249
		SIZE = 100, 30
		ATTRIBUTE = 3
		CHECK = 0
		IMAGE_MODE = 0
		TEXTID = 4711
	}

	LISTBOX ("Box")
	{
		CLASSID = 1056769
		SIZE = 100, 100
		ATTRIBUTE = 3
		LINE = 4
		SHOW_SELBOX = 0
		IMAGE_MODE = 0
		SELBOX_UV_MODE: 4, 4, -1
		SELBOX_BLOCK_MODE: 1, 2, 3
		TEXTPOS = 5, 0
		VALUE
		{
			LISTITEM = TEXTID(12), DATA(3)
			LISTITEM = TEXTID(4711), DATA(-1)
		}
	}

	LISTCTRL ("Icons")
	{
		CLASSID = 1060865
		SIZE = 100, 100
		ATTRIBUTE = 3
		LBTYPE = 2
		COLUMN = 3
		LINE = 2
		SHOW_SELBOX = 1
		IMAGE_MODE = 0
		VALUE
		{
			LISTITEM = TEXTID(5), DATA(6)
		}
	}

	TEXT ("Label")
	{
		CLASSID = 1064961
		SIZE = 100, 30
		ATTRIBUTE = 19
		TEXTID = 3
	}

	IMAGE ("Picture")
	{
		CLASSID = 1069057
		SIZE = 100, 100
		ATTRIBUTE = 19
		IMAGE_MODE = 3
		FILE_NAME = "Interface\KOR\a_KOR.dds"
		FILE_LOCAL = 1
		UV = 1, 2, 30, 31
		REALSIZE = 1
		REVERSE = 0
		ROTATE = 90
	}

	SLIDER ("Volume")
	{
		CLASSID = 1073153
		SIZE = 200, 30
		ATTRIBUTE = 3
		SDTYPE = 3
		SDOTYPE = 1
		RANGE = -5, 20
		BAR_SIZE = 12, 24
		IMAGE_MODE = 1
		BAR_UV : 1, 2, 3
		SD_LINE_UV = 4
		SD_BASE_UV = 5
		BAR1_UV : 6, 7, 8
		BAR2_UV : 9, 10, 11
		TEXTPOS = 0, 3
	}

}

)";

// The ids follow a pattern that later tests rely on: the layer, plus the type times 0x1000, plus a
// running number. 1056769 is 0x102001, so layer 0x100000, type 2, number 1. They are the same ids
// as in the layout above.
const char* const CLASS_NAMES = R"(ID = 1048576, TYPE = 0, Name = "Main"
ID = 1052673, TYPE = 1, Name = "Start"
ID = 1056769, TYPE = 2, Name = "Box"
ID = 1060865, TYPE = 3, Name = "Icons"
ID = 1064961, TYPE = 4, Name = "Label"
ID = 1069057, TYPE = 5, Name = "Picture"
ID = 1073153, TYPE = 6, Name = "Volume"
ID = 1077249, TYPE = 7, Name = "Tick"
)";

// The ids leave a gap at 3001, and the two pieces touch at x = 30. PicturesOfAPage depends on
// both.
const char* const PICTURES = R"(
//------------------------------------
Set_TexFileName = "page.dds"
Set_Texture = "TEX_PAGE"
Set_TexUnit = 3
Set_Local = 0
//------------------------------------
ID = 3000, Name = "UV_A"
UV = 0, 0, 30, 40
ID = 3002, Name = "UV_B"
UV = 30, 0, 60, 40
)";

// EDIT differs between the two on purpose: FA_BIG may be changed by SetAttr, FA_SMALL may not. The
// delimiter x is needed because the text contains )" itself, which would end a plain raw string.
const char* const FONTS = R"x(ID = 0, Name = "FA_BIG", EDIT = 1
Attr = "@(reset)@(scale=1.6,1.6)"

ID = 1, Name = "FA_SMALL", EDIT = 0
Attr = "@(reset)@(scale=0.6,0.6)"

)x";

/// Calls the function with copies of the text in which bytes are changed, moved, repeated or missing.
void ForEachDamage(const std::string& good, int nCount, const std::function<void(const std::string&)>& use)
{
    // The fixed seed gives the same series of damaged texts on each run, so a failure can be
    // repeated.
    std::mt19937 random(5);
    // The result lies in 0 to n - 1. For n = 0, as when a removal took the whole text, the divisor
    // becomes 1 and the result 0, instead of a division by zero.
    const auto below = [&](size_t n) { return random() % std::max<size_t>(n, 1); };
    for (int i = 0; i < nCount; ++i) {
        std::string damaged = good;
        // One to six changes pile up in the same copy, each made to the result of the one before.
        for (size_t n = 1 + below(6); n > 0; --n) {
            const size_t at = below(damaged.size()), nLength = below(40);
            switch (below(5)) {
            case 0:
                damaged[at] = char(random());
                break;
            case 1:
                // The length may reach past the end; erase then removes what is left.
                damaged.erase(at, nLength);
                break;
            case 2:
                // substr makes its own copy first, so the text can be inserted into itself.
                damaged.insert(at, damaged.substr(below(damaged.size()), nLength));
                break;
            case 3:
                // The first number is too large for a 32-bit int, the second is the smallest one,
                // so range checks and negations in the readers get exercised. Odd and even rounds
                // take one each.
                damaged.insert(at, i % 2 ? "999999999999" : "-2147483648");
                break;
            case 4:
                // Cuts the text off like a half-written file, but leaves at least one byte.
                damaged.resize(std::max<size_t>(at, 1));
                break;
            }
        }
        use(damaged);
    }
}

}

class UiFiles : public UiFixture
{
protected:
    UiFiles()
    {
        // The files have to be there before the Load calls below. The pictures may be empty, since
        // the tests look at which ones exist and who refers to them, not at what they show.
        Write("data/Menu/TwUiClassID.txt", CLASS_NAMES);
        Write("data/Menu/TwUiUVList.txt", PICTURES);
        Write("data/Interface/page.dds", "");
        Write("data/Interface/KOR/a_KOR.dds", "");
        for (const std::string code : {"ENG", "KOR", "JPN"})
            Write("data/text/" + code + "/TwUiFontAttr_" + code + ".txt", FONTS);
        g_UiClassID.Load();
        g_UiFontAttr.Load();
    }
    ~UiFiles() override
    {
        // The tables are globals and outlive the fixture, so pieces and ids left here would still
        // be there in the next test.
        g_UiUV.Clear();
        g_UiClassID.Clear();
    }

    /// Writes a text as if long ago: its kept tokens would be taken for up to date.
    void Replace(const std::string& name, const std::string& text)
    {
        Write(name, text);
        // For "a.uit" the kept tokens are in "a.uitb". If there are none yet, remove just returns
        // false.
        std::filesystem::remove(Linux(name + 'b'));
    }
    /// Has a window for each layer of the file.
    void Open(const std::string& name)
    {
        // Starting from no windows and no classes lets the tests count windows and look up classes
        // without finding those of the file opened before. The result of loading is not checked,
        // because some tests open broken files on purpose.
        system.DestroyAllWindows();
        system.pLoader->Clear();
        system.LoadFile(Drive(name).c_str());
        // Controls get no window of their own here; they come with their layer through its ATTACH
        // list. With -1, -1 the layer stands where its POS line says, as the "10 20 600 400"
        // expected below shows.
        for (const auto& [hClass, pItem] : system.pLoader->GetClasses())
            if (pItem->nType == TwUiTYPE_LAYER)
                system.CreateWindowFromClass(hClass, -1, -1);
    }
    template <class Control>
    Control* Find(int hClass)
    {
        // The cast is unchecked, so Control must fit the kind of block that has this class id.
        return static_cast<Control*>(system.FindWindowByClass(hClass));
    }
};

TEST_F(UiFiles, LayoutSavedAgainSaysTheSame)
{
    Write("a.uit", ALL_OF_IT);
    Open("a.uit");
    EXPECT_EQ(GetRect(Find<TwUiLayer>(1048576)), "10 20 600 400");
    EXPECT_STREQ(Find<TwUiButton>(1052673)->m_pszText, "text 12");
    EXPECT_EQ(Find<TwUiButton>(1077249)->m_nMode, 1);
    EXPECT_EQ(Find<TwUiListBox>(1056769)->GetItemCount(), 1);   // the view lacks the other text
    EXPECT_EQ(Find<TwUiListCtrl>(1060865)->m_vecItem[0].nData, 6);
    EXPECT_NE(Find<TwUiImageCtrl>(1069057)->m_nTexture, -1);
    // RANGE = -5, 20 spans 20 - (-5) = 25.
    EXPECT_EQ(Find<TwUiSlider>(1073153)->m_nRange, 25);
    EXPECT_TRUE(system.pStore->Save(Drive("b.uit").c_str()));
    // Byte for byte, so order, blanks and tabs count too. The list box showed one of its two
    // items, yet both LISTITEM lines must come back: a text that is missing at run time must not
    // vanish from the file.
    EXPECT_EQ(Read("b.uit"), ALL_OF_IT);
}

TEST_F(UiFiles, EachFormOfALineIsRead)
{
    // Mixes spellings that the store itself doesn't write: small letters, several entries on a
    // line, named values, swapped LISTITEM parts, a line nobody knows with a comment in it,
    // controls outside a layer, and a last block without its closing brace.
    Write("a.uit", R"(layer("x") { classid=1048576 size=1,2 UV_MODE:SelectID=1,DefaultId=2,nDisableId=3
        STRING = 1, "no" /* not */ wrong
        ATTACH { ADDITEM = CLASSID(5), POS(1, 2) ADDITEM = CLASSID(6), POS(3, 4) }
        LISTBOX("y") { CLASSID = 5 LBTYPE = 1 COLUMN = 2 IMAGE_MODE(1):UVID=7,BLOCKID=8 VALUE { LISTITEM = DATA(3), TEXTID(12) } } }
        BUTTON("first") { CLASSID = 9 CHECK = 1 } BUTTON("second") { CLASSID = 9 } TEXT("cut off") { CLASSID = 10)");
    Open("a.uit");
    TwUiLoader& loader = *system.pLoader;
    const TwUiClassItem& layer = *loader.GetClass(1048576);
    EXPECT_EQ(layer.nUV[2], 3);
    // The ATTACH block comes after the unknown STRING line, so finding both entries shows that
    // reading went on behind it.
    EXPECT_EQ(layer.AttachList.size(), 2u);
    const TwUiClassItem& list = *loader.GetClass(5);
    // Three checks in one number: image mode 1, UV 7 and block 8 give 100 + 70 + 8 = 178. The
    // single UVID and BLOCKID have to arrive in the places checked here, the first of one array
    // and the third of the other.
    EXPECT_EQ(list.nImageMode * 100 + list.nUV[0] * 10 + list.nBlock[2], 178);
    EXPECT_EQ(list.Items[0].nTextID, 12);
    // Two blocks claim class 9, and the first has CHECK = 1 while the second has none. The 1 shows
    // that the first one stays.
    EXPECT_EQ(loader.GetClass(9)->nCheck, 1);
    EXPECT_TRUE(loader.GetClass(10));
    EXPECT_EQ(system.m_windows[0]->m_children.size(), 1u);   // nothing describes class 6
    // Class 9 is known to the loader, but it is a button and no layer, so it gives no window by
    // itself.
    EXPECT_FALSE(system.CreateWindowFromClass(9, 0, 0));
}

TEST_F(UiFiles, AnUnreadableBlockLeavesTheOthersAsTheyAre)
{
    const std::string good = ALL_OF_IT;
    // Two kinds of damage: a block name that doesn't exist, and a known word where a control
    // should begin, followed by lines that don't belong in it.
    for (const auto& [from, to] : {std::pair("BUTTON (\"Start\")", "BUTTOM (\"Start\")"), {"CHECKBUTTON (\"Tick\")", "VALUE"}}) {
        std::string text = good;
        text.replace(text.find(from), strlen(from), to);
        // The same name is used for both texts, so the tokens of the first must not answer for the
        // second.
        Replace("a.uit", text);
        Open("a.uit");
        EXPECT_NE(system.pLoader->GetErrorLine(), 0);
        // Must stop here on failure, as the lines below reach into m_windows[0].
        ASSERT_EQ(system.m_windows.size(), 1u) << to;
        EXPECT_EQ(GetRect(Find<TwUiLayer>(1048576)), "10 20 600 400") << to;
        // ATTACH lists seven controls and one block is unreadable, which leaves six.
        EXPECT_EQ(system.m_windows[0]->m_children.size(), 6u) << to;
    }
}

TEST_F(UiFiles, AChangedFileIsReadAnew)
{
    // Both sizes are as long as the "600, 400" they replace, eight characters, so the length of
    // the file doesn't give the change away either.
    for (const char* szSize : {"100, 100", "200, 200"}) {   // within a second
        std::string text = ALL_OF_IT;
        text.replace(text.find("600, 400"), 8, szSize);
        Write("c.uit", text);
        Open("c.uit");
        // From the second round on, this overwrites an a.uit that was already opened. The Open
        // that follows must show the new size and not the one from the round before.
        system.pStore->Save(Drive("a.uit").c_str());
        Open("a.uit");
        EXPECT_EQ(Read("a.uit"), text);
        // atoi stops at the comma: "200, 200" gives the width 200.
        EXPECT_EQ(system.m_windows[0]->m_nWidth, atoi(szSize));
    }
}

TEST_F(UiFiles, ALayerInALayerKeepsItsControls)
{
    Write("a.uit", R"(LAYER ("Outer") { CLASSID = 1048576 SIZE = 600, 400 ATTACH { ADDITEM = CLASSID(2097152), POS(20, 30) }
        LAYER ("Inner") { CLASSID = 2097152 SIZE = 100, 90 ATTACH { ADDITEM = CLASSID(2101249), POS(5, 6) }
            BUTTON ("Deep") { CLASSID = 2101249 SIZE = 10, 10 } } })");
    // The second round opens what the first one saved, so nesting that was lost in saving would
    // show up there.
    for (const char* szFile : {"a.uit", "b.uit"}) {
        Open(szFile);
        ASSERT_EQ(system.m_windows.size(), 2u);   // the inner one also stands on its own
        // Outer holds Inner and Inner holds Deep, hence one child for either window.
        for (const TwUiWindow* pLayer : system.m_windows)
            EXPECT_EQ(pLayer->m_children.size(), 1u) << szFile << ", class " << pLayer->m_hClass;
        EXPECT_TRUE(system.pStore->Save(Drive("b.uit").c_str()));
    }
}

TEST_F(UiFiles, TellWhenTheyCannotBeSaved)
{
    Write("a.uit", ALL_OF_IT);
    Open("a.uit");
    // Writing a file below "b.uit" makes that name a folder, which no file can replace. What lies
    // inside has to outlast the failed save.
    Write("b.uit/inside", "x");   // a folder stands in the way
    EXPECT_FALSE(system.pStore->Save(Drive("b.uit").c_str()));
    EXPECT_EQ(Read("b.uit/inside"), "x");
    // Saving doesn't create a missing folder; it reports failure.
    EXPECT_FALSE(system.pStore->Save(Drive("none/b.uit").c_str()));
}

TEST_F(UiFiles, ClassIdsNumberTheControlsOfALayer)
{
    TwUiClassIDManager& table = g_UiClassID;
    // s_used remembers ids that were given out, even by other tables and tests. Without this the
    // first new layer might not get 0x200000, the one after Main's 0x100000.
    table.s_used.clear();
    EXPECT_EQ(table.NewClassID(TwUiTYPE_LAYER, "Second", 0), 0x200000);
    EXPECT_EQ(table.NewClassID(TwUiTYPE_LAYER, "Third", 0), 0x300000);
    EXPECT_TRUE(table.Remove(0x200000));
    EXPECT_EQ(table.NewClassID(TwUiTYPE_LAYER, "Again", 0), 0x400000);   // a layout may still use the removed one
    // 0x100000 for the layer, 0x1000 for a button, and number 2 because Start has 0x101001. Unlike
    // the layer's above, the number of a removed control is given out again.
    EXPECT_EQ(table.NewClassID(TwUiTYPE_BUTTON, "Gone", 0x100000), 0x101002);
    EXPECT_TRUE(table.Remove(0x101002));
    EXPECT_EQ(table.NewClassID(TwUiTYPE_BUTTON, "Go", 0x100000), 0x101002);   // in its place
    char szName[20] = "Go";
    // Changes the text in place, so the buffer needs room for the added "_1".
    table.MakeUniqueName(szName);
    EXPECT_STREQ(szName, "Go_1");
    // Quotes and a final backslash would upset the quoted name in the file. Saving turns the
    // quotes into single ones and puts a blank behind the backslash, which keeps it away from the
    // closing quote.
    table.SetName(0x101002, "say \"go\"\\");
    EXPECT_TRUE(table.Save());
    const int nCount = table.GetCount();
    EXPECT_TRUE(table.Load());
    EXPECT_EQ(table.GetCount(), nCount);
    EXPECT_STREQ(table.GetName(0x101002), "say 'go'\\ ");
    // Saving the table also writes the header with the ids. "#define Start" has 13 characters, and
    // 51 blanks bring the value to the same column, after 64 characters, for names of different
    // length.
    EXPECT_NE(Read("data/Menu/TwUiControlID.h").find("#define Start" + std::string(51, ' ') + "0x101001\n"), std::string::npos);
    // The first two rows take 38 and 39 characters with their line ends, so position 90 is behind
    // the first comma of the third. Load fails there, but keeps the two rows it had read.
    Replace("data/Menu/TwUiClassID.txt", std::string(CLASS_NAMES).insert(90, "?"));
    EXPECT_FALSE(table.Load());
    EXPECT_EQ(table.GetCount(), 2);
}

TEST_F(UiFiles, ClassIdsOfTwoProgramsComeTogether)
{
    // base is the state both programs started from. Merge needs it to tell a change made on one
    // side from a row that was merely different.
    const TwUiClassIDManager base = g_UiClassID;
    TwUiClassIDManager other = base, own = base;
    // Clears the ids noted so far for other as well, so that its new layer gets 0x200000.
    own.s_used.clear();
    other.NewClassID(TwUiTYPE_LAYER, "Other", 0);
    other.SetName(0x101001, "Begin");
    own.SetName(0x102001, "List");
    const auto isUsed = [](int nID) { return nID != 0x102001; };
    // The sides changed different rows, so all three changes are kept: the new layer and "Begin"
    // from there, "List" from here.
    own.Merge(base, other, isUsed);
    EXPECT_STREQ(own.GetName(0x200000), "Other");
    EXPECT_STREQ(own.GetName(0x101001), "Begin");
    EXPECT_STREQ(own.GetName(0x102001), "List");

    own = base;
    own.s_used.clear();   // as in the other program
    for (const char* szName : {"Own", "Other"})
        own.NewClassID(TwUiTYPE_LAYER, szName, 0);   // the same id, and the same name
    own.NewClassID(TwUiTYPE_BUTTON, "Go", 0x200000);
    own.NewClassID(TwUiTYPE_BUTTON, "Stay", 0x100000);
    // Own's 0x200000 clashes with the other program's new layer. 0x300000 is taken by own's second
    // layer, so it moves to 0x400000, and its button goes along from 0x201001 to 0x401001. "Stay"
    // has 0x101002, which the other program lacks, and keeps it.
    const std::map<int, int> moved = TwUiClassIDManager::FindMoves({&own}, base, other);
    EXPECT_EQ(moved, (std::map<int, int>{{0x200000, 0x400000}, {0x201001, 0x401001}}));
    // Has to come before Merge: until then 0x200000 means one layer here and another there.
    own.Renumber(moved);
    own.Merge(base, other, isUsed);
    // The two layers called "Other" have different ids, so both stay, and own's gets a new name.
    for (const auto& [nID, szName] : {std::pair(0x200000, "Other"), {0x300000, "Other_1"}, {0x400000, "Own"}, {0x401001, "Go"}})
        EXPECT_STREQ(own.GetName(nID), szName);
    EXPECT_EQ(own.GetName(0x201001), nullptr);

    own = base;
    own.AddClassInfo(0x101001, TwUiTYPE_BUTTON, "Twin");   // the tables of two machines were joined by hand
    const TwUiClassIDManager joined = own;
    // Base and file are the same here, so nothing has changed and the doubled id must not cost
    // either row its place.
    own.Merge(joined, joined, isUsed);
    EXPECT_TRUE(own.HasName("Start"));
}

TEST_F(UiFiles, FontAttributesOfTwoProgramsKeepTheirNamesApart)
{
    const TwUiFontAttrManager base = g_UiFontAttr;
    TwUiFontAttrManager own = base, other = base;
    // FA_GONE is added first so that it takes number 2 and FA_NEW gets 3. Once 2 is removed there,
    // own can receive it for its own FA_NEW: the numbers differ and only the names clash.
    const int nGone = other.AddAttr("FA_GONE", "@(space=1)"), nTheirs = other.AddAttr("FA_NEW", "@(space=2)");
    other.Remove(nGone);
    const int nOwn = own.AddAttr("FA_NEW", "@(space=3)");   // a number that the other program no longer has
    own.Merge(base, other, {[](int) { return false; }, [](const auto&, bool) { return true; }});
    EXPECT_STREQ(own.GetAttrName(nTheirs), "FA_NEW");
    EXPECT_STREQ(own.GetAttrName(nOwn), "FA_NEW_1");
}

TEST_F(UiFiles, FontAttributesOfEachLanguage)
{
    TwUiFontAttrManager& table = g_UiFontAttr;
    // Refused because FA_BIG already has these very values, though the name is new.
    EXPECT_EQ(table.AddAttr("FA_OTHER", "@(reset)@(scale=1.6,1.6)"), -1);
    EXPECT_EQ(table.AddAttr("FA_RED", "@(color=255,0,0,255)"), 2);
    TwUiFontAttr attr;
    attr.fScaleX = attr.fScaleY = 2;
    table.SetAttr(0, attr);   // in Korean alone
    // FA_SMALL has EDIT = 0, so the call leaves it alone; the check on GetAttrString(1) shows its
    // old text.
    table.SetAttr(1, attr);   // not to be changed
    EXPECT_STREQ(table.GetAttrString(0), "@(scale=2.0,2.0)");
    EXPECT_STREQ(table.GetAttrString(1), "@(reset)@(scale=0.6,0.6)");
    EXPECT_TRUE(table.Save());
    // The header is not written while the language is Korean. It appears after the save in English
    // further down.
    EXPECT_FALSE(std::filesystem::exists(Linux("data/text/TwUiFontAttrID.h")));
    g_Language.SetLanguage(TwLANGUAGE_ENG);
    EXPECT_TRUE(table.Load());
    EXPECT_STREQ(table.GetAttrString(0), "@(reset)@(scale=1.6,1.6)");
    // The new attribute was added in Korean, yet English must know it under the same number, as
    // windows refer to it by that number in any language. The change to number 0 stayed in Korean.
    EXPECT_EQ(table.GetAttrID("FA_RED"), 2);
    EXPECT_EQ(table.GetAttrInfo(2)->Values.fColor[1], 0);
    EXPECT_STREQ(table.GetAttrName(-1), "FA_DEFAULT");
    // Unknown numbers give a usable default instead of failing.
    EXPECT_STREQ(table.GetAttrString(77), "@(reset)");
    EXPECT_TRUE(table.Save());
    EXPECT_EQ(Read("data/text/TwUiFontAttrID.h"), "#define FA_BIG" + std::string(50, ' ') + "0\n#define FA_SMALL" + std::string(48, ' ') +
                                                      "1\n#define FA_RED" + std::string(50, ' ') + "2\n");
    EXPECT_TRUE(table.Remove(2));
    EXPECT_EQ(table.AddAttr("FA_NEW", "@(reset)"), 3);   // windows may still have the 2
}

TEST_F(UiFiles, PicturesOfAPage)
{
    Write("data/Interface/other.dds", "");
    TwUiUVManager& table = g_UiUV;
    EXPECT_TRUE(table.Load());
    const int nPage = table.m_nCurTexture;
    // The page has 3000 and 3002, so the gap at 3001 is filled first and the next piece gets 3003.
    EXPECT_EQ(table.AddUV(0, 50, 5, 55), 3001);
    EXPECT_EQ(table.AddUV(0, 60, 5, 65), 3003);
    // x = 30 is the right edge of UV_A and the left edge of UV_B; the first one wins.
    EXPECT_EQ(table.UVFromPoint(30, 20), 3000);   // the edge belongs to both
    EXPECT_EQ(table.AddTexture("page.dds", false), -1);
    const int nOther = table.AddTexture("C:\\x\\data\\Interface\\other.dds", false);
    // The page has unit 3, so the lowest free unit is 0.
    EXPECT_EQ(table.GetTextureUnit(nOther), 0);
    table.m_nAddMode = 2;
    table.SetDragRect(true, {50, 40});
    // The drag has a starting point but no extent yet, so there is no piece to add.
    EXPECT_EQ(table.AddUVFromDragRect(), -1);
    table.UpdateDragRect({10, 90});
    const int nUV = table.AddUVFromDragRect();
    // 0 is a valid id, the first on the page with unit 0. That is why failure is reported as -1
    // and must not be tested for with 0.
    EXPECT_EQ(nUV, 0);
    // Dragged from x = 50 back to x = 10; the sides are put in order, so left is the smaller one.
    EXPECT_EQ(table.FindUV(nUV)->left, 10);
    EXPECT_TRUE(table.Save());
    EXPECT_TRUE(table.Load());
    // Loading a second time must give back the reference taken by the first load, or the texture
    // would never be released.
    EXPECT_EQ(kernel.Textures[nPage].nReferences, 1);
    EXPECT_EQ(table.GetTextureIDByIndex(0), nOther);   // sorted by unit
    EXPECT_STREQ(table.GetTextureName(nPage), "TEX_PAGE");
    EXPECT_EQ(table.FindUV(3003)->bottom, 65);
    EXPECT_TRUE(table.DeleteTexture(nPage));
    EXPECT_FALSE(table.FindUV(3003));
    Replace("data/Menu/TwUiUVList.txt", "Set_Texture = \"page.dds\" Set_TexUnit = 9 ID = 5003, NAME = \"\" UV = 1, 2, 3, 4 nonsense");
    EXPECT_FALSE(table.Load());
    // Load reports the nonsense at the end, but the piece before it is kept.
    EXPECT_EQ(table.FindUV(5003)->nTexture, nPage);
    Replace("data/Menu/TwUiUVList.txt", "Set_Texture = \"missing.dds\" Set_TexUnit = 1 Set_Texture = \"page.dds\" Set_TexUnit = 2");
    EXPECT_TRUE(table.Load());
    EXPECT_EQ(table.GetTextureIDByIndex(0), nPage);   // the page that is there
    Write("data/Interface/missing.dds", "");
    // The file is there now, but the table doesn't notice by itself; LoadMissingPictures has to be
    // called. The page then takes its place by unit, 1 before 2.
    EXPECT_EQ(table.GetTextureIDByIndex(1), -1);
    table.LoadMissingPictures();
    EXPECT_EQ(table.GetTextureIDByIndex(1), nPage);
    // The same picture under a longer path is still a duplicate.
    EXPECT_EQ(table.AddTexture("Interface\\missing.dds", false), -1);
}

TEST_F(UiFiles, PagesThatAnOlderListLacksStayWithTheirPieces)
{
    constexpr const char* page = "Set_Texture = \"old.dds\" Set_TexUnit = 1 ";
    const std::string pieces = "ID = 1000, NAME = \"A\" UV = 1, 2, 3, 4 ID = 1001, NAME = \"B\" UV = 1, 2, 3, 4 ";
    TwUiUVManager older, base;
    Write("data/Menu/TwUiUVList.txt", "Set_Texture = \"page.dds\" Set_TexUnit = 2");
    // older has page.dds alone, while base also has old.dds with two pieces. Seen from base, it
    // looks as if someone had removed that page.
    older.Load(false);
    Replace("data/Menu/TwUiUVList.txt", page + pieces + "Set_Texture = \"page.dds\" Set_TexUnit = 2");
    base.Load(false);
    const struct
    {
        // Whether piece 1001 is in use, and whether the question about vanished rows is answered
        // with yes. Without consent both pieces stay, with it the one in use stays, and with none
        // in use both go.
        bool bUsed, bRemove;
        int nLeft;   // pieces of the page
    } cases[] = {{false, false, 2}, {true, true, 1}, {false, true, 0}};
    for (const auto& c : cases) {
        TwUiUVManager own;
        own.Take(base, [](const std::string&) { return true; });
        own.Merge(base, older,
                  {[&](int nID) { return c.bUsed && nID == 1001; }, [&](const auto&, bool bGone) { return bGone && c.bRemove; }});
        EXPECT_EQ(own.HasUV(1000) + own.HasUV(1001), c.nLeft);
        // A page has to stay as long as one of its pieces does, since the piece would otherwise
        // refer to no texture.
        EXPECT_EQ(own.HasTextureName("old.dds"), c.nLeft > 0);
        EXPECT_TRUE(own.HasTextureName("page.dds"));
    }
}

TEST_F(UiFiles, APieceThatAColleagueMadeBringsItsRemovedPageBack)
{
    const std::string page = "Set_Texture = \"old.dds\" Set_TexUnit = 1 ID = 1000, NAME = \"A\" UV = 1, 2, 3, 4 ";
    TwUiUVManager own, base, now;
    Write("data/Menu/TwUiUVList.txt", page);
    base.Load(false);
    Replace("data/Menu/TwUiUVList.txt", page + "ID = 1001, NAME = \"B\" UV = 1, 2, 3, 4 ");
    now.Load(false);
    // own is empty, as if the page and piece 1000 had been removed here. Piece 1001 is new in the
    // file and needs its page, so old.dds returns, while 1000 stays removed.
    own.Merge(base, now, {[](int) { return false; }, [](const auto&, bool) { return false; }});
    EXPECT_TRUE(own.HasTextureName("old.dds"));
    EXPECT_TRUE(own.HasUV(1001));
    EXPECT_FALSE(own.HasUV(1000));
}

TEST_F(UiFiles, PicturesFollowTheLanguage)
{
    Write("data/Interface/KOR/Title_KOR.dds", "");
    Write("data/Interface/ENG/Title_ENG.dds", "");
    Write("data/Menu/TwUiUVList.txt", "Set_TexFileName = \"Interface\\KOR\\Title_KOR.dds\" Set_Texture = \"TITLE\" Set_TexUnit = 0 "
                                      "Set_Local = 1 ID = 7, NAME = \"UV_TITLE\" UV = 1, 2, 3, 4");
    TwUiUVManager table;
    EXPECT_TRUE(table.Load());
    // Follows piece 7 to its texture at the time of the call, so it sees the switch made by
    // UpdateLanguage.
    const auto getPicture = [&] { return kernel.Textures[table.FindUV(7)->nTexture].Name; };
    EXPECT_EQ(getPicture(), "Interface\\KOR\\Title_KOR.dds");
    for (const int nLanguage : {TwLANGUAGE_ENG, TwLANGUAGE_JPN}) {   // the second has none
        g_Language.SetLanguage(nLanguage);
        table.UpdateLanguage();
        EXPECT_EQ(getPicture(), "Interface\\ENG\\Title_ENG.dds") << nLanguage;
    }
    // There is no Japanese title. A running program kept the English one it had, but a fresh load
    // has none to keep and uses the name in the list.
    table.Load();   // a program that starts in that language
    EXPECT_EQ(getPicture(), "Interface\\KOR\\Title_KOR.dds");
    table.Clear();
    // Each reference taken by loading and switching has to be given back by Clear.
    for (const auto& texture : kernel.Textures)
        EXPECT_EQ(texture.nReferences, 0) << texture.Name;
}

TEST_F(UiFiles, TextsOfThreeLanguages)
{
    const struct
    {
        const char* szFile;
        int nCodePage;
        const char* szText;
    } cases[] = {
        {"T_ENG.txt", CP_WESTERN, "Caf\xC3\xA9"},
        {"T_KOR.txt", CP_KOREAN, "\xEC\x97\xAC\xEC\x9A\xB8"},
        {"T_JPN.txt", CP_JAPANESE, "\xE6\xB5\x85\xE7\x80\xAC\xE8\xA1\xA8"},   // its last byte is a backslash
    };
    for (const auto& c : cases) {
        const std::string text = FromUtf8(c.szText, c.nCodePage);
        // Out of order, with a comment and with number 7 twice. Both rows count, and a lookup
        // finds the first.
        Write(c.szFile, "7 \"" + text + "\", \"TXT_7\" // comment\n3 \"three\"\n7 \"twice\"\n");
        TextTable table;
        ASSERT_TRUE(table.Load(Drive(c.szFile).c_str()));
        EXPECT_EQ(table.GetCount(), 3);
        char szText[40], szDefine[40];
        EXPECT_TRUE(table.GetText(7, sizeof szText, szText, szDefine));
        EXPECT_EQ(szText, text);
        EXPECT_STREQ(szDefine, "TXT_7");
        // One byte goes to the closing zero, so the last character doesn't fit whole. It has to be
        // dropped entirely: with two bytes per character, 4 bytes of Korean text leave room for 3,
        // and one character of 2 is returned, not half of the next.
        EXPECT_TRUE(table.GetText(7, int(text.size()), szText, nullptr));   // no room for the last character
        EXPECT_TRUE(text.starts_with(szText) && ToUtf8(szText, c.nCodePage).size() < strlen(c.szText));
        EXPECT_FALSE(table.GetText(1999, sizeof szText, szText, nullptr));
        EXPECT_STREQ(szText, "Text Not Found: 1999");
        EXPECT_TRUE(table.Add(1, "a \"b\"\r\nc", nullptr));
        EXPECT_FALSE(table.Add(3, "", nullptr));
        EXPECT_TRUE(table.ChangeID(3, 2000));
        EXPECT_EQ(table.FindFreeID(2), 0);
        EXPECT_TRUE(table.Save(Drive(c.szFile).c_str()));
        // Sorted by number, with the two 7s in their old order. Double quotes became single ones,
        // the line break became \n, and the comment is gone.
        EXPECT_EQ(Read(c.szFile), "1\t\"a 'b'\\nc\"\n7\t\"" + text + "\", \"TXT_7\"\n7\t\"twice\"\n2000\t\"three\"\n");
        EXPECT_TRUE(table.Load(Drive(c.szFile).c_str()));
        EXPECT_TRUE(table.GetText(2000, sizeof szText, szText, nullptr));
    }
    EXPECT_FALSE(TextTable().Load(Drive("none.txt").c_str()));
    // The second text is cut off within its quotes. Load still succeeds, so the entry in s_damaged
    // is what tells that the file was not read to its end.
    Write("T_ENG.txt", "7 \"seven\"\n8 \"cut o");
    EXPECT_TRUE(TextTable().Load(Drive("T_ENG.txt").c_str()));
    EXPECT_TRUE(tpGrammer::s_damaged.contains(Drive("T_ENG.txt"))) << "saving would lose the rest";
}

TEST_F(UiFiles, OpenAsTheyWereSavedBefore)
{
    const std::string folder = "ui/Testing/tests/saved/";
    // The function opens a stored file and returns what saving it again gives, for comparison with
    // today's text.
    ExpectSavedFileOpens((folder + "all.uit").c_str(), std::string(ALL_OF_IT), [this](const std::string& saved) {
        Write("a.uit", saved);
        Open("a.uit");
        EXPECT_TRUE(system.pStore->Save(Drive("b.uit").c_str()));
        return Read("b.uit");
    });

    const auto expectOpens = [&](auto& table, const std::string& path) {
        EXPECT_TRUE(table.Save());
        ExpectSavedFileOpens((folder + path.substr(path.rfind('/') + 1)).c_str(), Read(path), [&](const std::string& saved) {
            Replace(path, saved);
            EXPECT_TRUE(table.Load());
            // With the file gone, the text read below can come from nothing but this save.
            std::filesystem::remove(Linux(path));
            EXPECT_TRUE(table.Save());
            return Read(path);
        });
    };
    g_UiClassID.SetName(0x102001, "목록");
    expectOpens(g_UiClassID, "data/Menu/TwUiClassID.txt");
    ASSERT_TRUE(g_UiUV.Load());
    g_UiUV.SetUVName(3002, "단추");
    expectOpens(g_UiUV, "data/Menu/TwUiUVList.txt");
    expectOpens(g_UiFontAttr, "data/text/KOR/TwUiFontAttr_KOR.txt");

    const struct
    {
        const char *szFile, *szText;
    } cases[] = {{"Texts_ENG.txt", "Caf\xE9"}, {"Texts_KOR.txt", "여울\n\"둘\""}, {"Texts_JPN.txt", "\x90\xF3\x90\xA3\x95\x5C"}};
    for (const auto& c : cases) {
        const auto save = [&](TextTable& table) {
            EXPECT_TRUE(table.Save(Drive(c.szFile).c_str()));
            return Read(c.szFile);
        };
        // Load fails for a missing file, but an empty one gives an empty table to start from.
        Write(c.szFile, "");
        TextTable table;
        EXPECT_TRUE(table.Load(Drive(c.szFile).c_str()) && table.Add(7, c.szText, "TXT_7") && table.Add(1999, "last", nullptr));
        ExpectSavedFileOpens((folder + c.szFile).c_str(), save(table), [&](const std::string& saved) {
            Write(c.szFile, saved);
            TextTable loaded;
            EXPECT_TRUE(loaded.Load(Drive(c.szFile).c_str()));
            return save(loaded);
        });
    }
}

TEST_F(UiFiles, DamageDoesNoHarm)
{
    // There is nothing to expect about the content here: the test passes if loading, using and
    // saving the damaged layouts doesn't crash or hang. Results are ignored for that reason.
    ForEachDamage(ALL_OF_IT, 500, [&](const std::string& damaged) {
        Replace("a.uit", damaged);
        Open("a.uit");
        system.Update();
        // Fifteen clicks along the diagonal from 0, 0 to 560, 373, across the area of the
        // undamaged 600 by 400 layer.
        for (int i = 0; i < 600; i += 40)
            Click(i, i * 2 / 3);
        for (const int nKey : {0x25, 0x26, 0x27, 0x28})
            Key(nKey);
        for (TwUiWindow* pLayer : system.m_windows)
            pLayer->ResizeEdge(7, 50, 50);
        system.RenderAll();
        system.pStore->Save(Drive("b.uit").c_str());
    });
    ForEachDamage(CLASS_NAMES, 100, [&](const std::string& damaged) {
        Replace("data/Menu/TwUiClassID.txt", damaged);
        g_UiClassID.Load();
        g_UiClassID.Save();
    });
    ForEachDamage(PICTURES, 100, [&](const std::string& damaged) {
        Replace("data/Menu/TwUiUVList.txt", damaged);
        g_UiUV.Load();
        // Editing and saving go on even if loading failed, as that is when a table is left half
        // filled.
        g_UiUV.AddUV(1, 1, 2, 2);
        g_UiUV.Save();
    });
    ForEachDamage(FONTS, 100, [&](const std::string& damaged) {
        Replace("data/text/KOR/TwUiFontAttr_KOR.txt", damaged);
        g_UiFontAttr.Load();
        g_UiFontAttr.SetAttr(0, TwUiFontAttr());
        g_UiFontAttr.Save();
    });
    ForEachDamage("1 \"one\", \"TXT_1\"\n2 \"two\"\n", 100, [&](const std::string& damaged) {
        Write("T_JPN.txt", damaged);
        TextTable table;
        // Just enough for "one" and its closing zero, so longer texts from damaged files run into
        // the limit.
        char szText[4];
        table.Load(Drive("T_JPN.txt").c_str());
        table.GetText(1, sizeof szText, szText, nullptr);
        table.Save(Drive("T_JPN.txt").c_str());
    });
}

TEST_F(UiFiles, StarterMenusAreAsTheStoreWritesThem)
{
    // Takes away the made-up files of the fixture so that the real starter files are not mixed
    // with them. The tables have to be loaded again afterwards, as the constructor filled them
    // from the old files.
    std::filesystem::remove_all(Linux("data"));
    std::filesystem::create_directory(Linux("data"));
    for (const std::string folder : {"/data/Menu", "/data/text"})
        std::filesystem::copy(SOURCE_DIR + folder, Linux(folder.substr(1)), std::filesystem::copy_options::recursive);
    EXPECT_TRUE(g_UiClassID.Load() && g_UiFontAttr.Load());
    int nFiles = 0;
    // The names come from the source folder, but the copies are opened, so anything written beside
    // a layout stays in the test folder.
    for (const auto& entry : std::filesystem::directory_iterator(SOURCE_DIR "/data/Menu")) {
        const std::string name = entry.path().filename();
        if (entry.path().extension() != ".uit")
            continue;
        Open("data/Menu/" + name);
        ASSERT_TRUE(system.pStore->Save(Drive("saved.uit").c_str()));
        EXPECT_EQ(Read("saved.uit"), Read("data/Menu/" + name)) << name;
        ++nFiles;
    }
    // Guards against a loop that finds too few files and passes without checking them. The number
    // has to change when a starter layout is added or removed.
    EXPECT_EQ(nFiles, 38);
}
