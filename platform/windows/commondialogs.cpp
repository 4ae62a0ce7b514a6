/*
 * Answers message boxes, file dialogs and colour dialogs in Win32 terms, with Qt's widgets on the
 * screen. Each kind releases the mouse capture, then asks its hook in g_Answers, then settles for
 * a fixed answer if the program is unattended, and only after that builds a Qt dialog and waits
 * for it in ServeDialog. File names go in as drive paths, are handled as Linux paths inside the
 * dialog and come out as drive paths again. The folder of the last accepted file is shared by all
 * file dialogs.
 */
#include "core.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>
#include <QTreeView>

namespace {
// A null function leaves that kind of dialog to the user.
DialogAnswers g_Answers = {};
CString g_strLastFolder = ".";   // of the file dialog

constexpr UINT BUTTON_MASK = 0xF;
constexpr UINT ICON_MASK = 0xF0;

// The order counts: MB_DEFBUTTON2 and MB_DEFBUTTON3 are indexes into it, and the last button is
// the answer of a box closed without a known one.
std::vector<int> GetButtons(UINT nType)
{
    switch (nType & BUTTON_MASK) {
    case MB_OKCANCEL:
        return {IDOK, IDCANCEL};
    case MB_YESNOCANCEL:
        return {IDYES, IDNO, IDCANCEL};
    case MB_YESNO:
        return {IDYES, IDNO};
    default:
        return {IDOK};
    }
}

QWidget* GetDialogParent(HWND hParent)
{
    // An owner that is no window, null included, is replaced by the active window.
    const HWND hTop = GetTopLevelWindow(Find(hParent) ? hParent : GetActiveWindow());
    return GetWidget(hTop);
}

/// Qt's own dialogs: shown, never run, so that the queue goes on being served.
int ServeDialog(QDialog& dialog)
{
    const ModalScope scope;
    // Taken before show, which may activate the dialog, so that activation can go back afterwards.
    const HWND hBefore = GetActiveWindow();
    DropImpatience();
    bool bFinished = false;
    QObject::connect(&dialog, &QDialog::finished, [&] { bFinished = true; });
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.show();
    ServeUntil([&] { return bFinished; });
    dialog.hide();
    SetActiveWindow(hBefore);
    // Accepted or Rejected for file and colour dialogs; a message box is judged by its clicked
    // button instead.
    return dialog.result();
}

/// Lists may make a message higher than the screen. Then its middle can be read in the details, and the buttons stay in reach.
void SetMessage(QMessageBox& box, const QString& text)
{
    constexpr int nWidth = 400;   // about that of the box's lines
    const int nMost = box.screen()->availableGeometry().height() / 2;
    const auto isTooHigh = [&](const QString& part) {
        return box.fontMetrics().boundingRect(QRect(0, 0, nWidth, 0), Qt::TextWordWrap, part).height() > nMost;
    };
    QString shown = text;
    // Keeps three parts of the start to one of the end and shrinks both until they fit. Of 4000
    // letters the first pass keeps 3000 + 1000, the next 2250 + 750, then 1686 + 562.
    for (qsizetype nQuarter = text.size() / 4; isTooHigh(shown); nQuarter = nQuarter * 3 / 4)
        shown = text.left(3 * nQuarter) + "\n...\n" + text.right(nQuarter);
    box.setText(shown);
    if (shown != text)
        box.setDetailedText(text);
}

int ShowMessageBox(HWND hOwner, const char* szText, const char* szCaption, UINT nType)
{
    // Widgets may be used on the window thread only, so another thread has the call repeated
    // there. The answer and the closure are on this stack: RunOnWindowThread must not return
    // before the call is done.
    if (!IsWindowThread()) {
        int nAnswer = IDCANCEL;
        auto ask = [&] { nAnswer = ShowMessageBox(hOwner, szText, szCaption, nType); };
        RunOnWindowThread([](void* p) { (*static_cast<decltype(ask)*>(p))(); }, &ask);
        return nAnswer;
    }
    ReleaseCapture();
    const std::vector<int> buttons = GetButtons(nType);
    // An index beyond the buttons falls back to the last: MB_YESNO with MB_DEFBUTTON3 gives 2, cut
    // to 1, which is IDNO.
    const size_t nDefaultButton = nType & MB_DEFBUTTON3 ? 2 : nType & MB_DEFBUTTON2 ? 1 : 0;
    const int nDefault = buttons[std::min(nDefaultButton, buttons.size() - 1)];
    int nAnswer = 0;
    // A hook that returns true decides alone; its answer is not compared with the buttons offered.
    if (g_Answers.pfnButton && g_Answers.pfnButton(szText, &nAnswer))
        return nAnswer;
    if (IsUnattended()) {
        OutputDebugStringA((CString(szCaption ? szCaption : "") + ": " + szText + "\n").c_str());
        return nDefault;
    }
    QMessageBox box(GetDialogParent(hOwner));
    static const std::map<UINT, QMessageBox::Icon> icons = {{MB_ICONERROR, QMessageBox::Critical},
                                                            {MB_ICONQUESTION, QMessageBox::Question},
                                                            {MB_ICONWARNING, QMessageBox::Warning},
                                                            {MB_ICONINFORMATION, QMessageBox::Information}};
    static const std::map<int, QMessageBox::StandardButton> standard = {
        {IDOK, QMessageBox::Ok}, {IDCANCEL, QMessageBox::Cancel}, {IDYES, QMessageBox::Yes}, {IDNO, QMessageBox::No}};
    if (const auto it = icons.find(nType & ICON_MASK); it != icons.end())
        box.setIcon(it->second);
    // Otherwise Qt may take a text with angle brackets for markup and swallow parts of it.
    box.setTextFormat(Qt::PlainText);
    box.setWindowTitle(ToShown(szCaption ? szCaption : ""));
    SetMessage(box, ToShown(szText));
    std::map<const QAbstractButton*, int> ids;
    for (const int nID : buttons)
        ids[box.addButton(standard.at(nID))] = nID;
    box.setDefaultButton(standard.at(nDefault));
    ServeDialog(box);
    // clickedButton can be null or a button that is not in the map; then the last button answers,
    // such as IDCANCEL where there is one.
    const auto it = ids.find(box.clickedButton());
    return it != ids.end() ? it->second : buttons.back() == IDNO ? IDNO : buttons.back();
}

/// "text|*.a;*.b|..." as Qt's rows; any number of bars may end it.
QStringList ToNameFilters(const CString& strFilter)
{
    QStringList parts = ToQt(strFilter).split('|');
    // "Text|*.a;*.b|All|*.*||" splits into six parts, loses the two empty ones and becomes "Text
    // (*.a *.b)" and "All (*)".
    while (!parts.isEmpty() && parts.last().isEmpty())
        parts.removeLast();
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        // Qt takes the patterns from the last brackets
        const QString text = parts[i].contains('(') ? parts[i].left(parts[i].lastIndexOf('(')).trimmed() : parts[i];
        // Qt separates patterns by spaces, and its "*.*" would hide names without a dot, hence
        // "*".
        filters << text + " (" + QString(parts[i + 1]).replace(';', ' ').replace("*.*", "*") + ")";
    }
    return filters;
}

/// ".a" and ".b" of "text (*.a *.b)"; a filter for all files has none.
QStringList GetEndings(const QString& filter)
{
    QStringList endings;
    for (const QString& pattern : filter.mid(filter.lastIndexOf('(') + 1).chopped(1).split(' ', Qt::SkipEmptyParts)) {
        if (pattern.startsWith("*."))
            endings << pattern.mid(1);
    }
    return endings;
}

/// The name with the ending of its kind, unless it has one that the dialog offers.
QString AddEnding(const QString& name, const QStringList& filters, const QString& chosen, const QString& ending)
{
    const auto isOffered = [&](const QString& filter) {
        const QStringList endings = GetEndings(filter);
        return std::any_of(endings.begin(), endings.end(), [&](const QString& e) { return name.endsWith(e, Qt::CaseInsensitive); });
    };
    // An ending of any filter will do, not just of the chosen one, so a name typed with another
    // offered kind is kept.
    if (std::any_of(filters.begin(), filters.end(), isOffered))
        return name;
    const QStringList endings = GetEndings(chosen);
    // The default ending wins if the chosen kind has it. With "text (*.a *.b)", "plan" becomes
    // "plan.b" for a default of ".b", but "plan.a" for ".c". "plan.v2" gets an ending too, as
    // ".v2" is not offered.
    if (!endings.isEmpty())
        return name + (endings.contains(ending, Qt::CaseInsensitive) ? ending : endings.first());
    // The chosen filter names no ending here, so any dot in the file's name counts as one; dots in
    // folders do not.
    return QFileInfo(name).fileName().contains('.') ? name : name + ending;
}

/// A typed name, with the letters that files and folders of that name have on the disk.
QString FindSpelling(const QDir& folder, QString name)
{
    if (name == "~" || name.startsWith("~/"))
        name.replace(0, 1, QDir::homePath());
    const QString path = QDir::cleanPath(folder.absoluteFilePath(name));
    // The trip to a drive path and back finds the spelling on the disk.
    const QString found = QString::fromStdString(ToLinuxPath(ToDrivePath(path.toStdString()).c_str()));
    if (name.isEmpty() || found == path)
        return name;
    // A relative name stays relative, so the user sees the same form that was typed.
    return QDir::isAbsolutePath(name) ? found : folder.relativeFilePath(found);
}

/// Completes a typed name before it asks whether to replace a file.
class FileDialog : public QFileDialog
{
public:
    FileDialog(QWidget* pParent, const QString& ending) : QFileDialog(pParent), m_Ending(ending) {}

protected:
    void accept() override
    {
        // Qt's name for the input line of its own dialog. It exists only because DoModal turns the
        // native dialog off.
        auto* pName = findChild<QLineEdit*>("fileNameEdit");
        QString name = FindSpelling(directory(), pName->text());
        const bool bQuoted = name.contains('"');
        if (bQuoted && acceptMode() == AcceptSave) {   // the dialog would take only what stands between them
            QMessageBox::warning(this, windowTitle(), "A name with \" in it cannot be saved. Choose another one.");
            return;
        }
        const QFileInfo file(directory(), name);
        // Folders are left for Qt to enter, and quotes may hold several names to open. An existing
        // file is taken as it is only when opening; when saving, "plan" still gets its ending.
        const bool bMeantAsItIs = file.isDir() || bQuoted || (acceptMode() == AcceptOpen && file.exists());
        // Spelling is looked up again because the longer name may match another file: "plan" may
        // be new while "Plan.a" exists.
        if (!name.isEmpty() && !bMeantAsItIs)
            name = FindSpelling(directory(), AddEnding(name, nameFilters(), selectedNameFilter(), m_Ending));
        // The base class reads the line again, so its question about replacing a file concerns the
        // completed name.
        pName->setText(name);
        QFileDialog::accept();
    }

private:
    const QString m_Ending;
};

/// Sizes and dates can be read whole; the kind, which the name's ending tells, gives way.
void FitColumns(QFileDialog& dialog)
{
    constexpr int nNameColumn = 0, nKindColumn = 2;
    auto* pList = dialog.findChild<QTreeView*>("treeView");
    if (!pList)
        return;
    pList->hideColumn(nKindColumn);
    // This sets every column, so the stretch of the name column has to come after it.
    pList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    pList->header()->setSectionResizeMode(nNameColumn, QHeaderView::Stretch);
}

size_t FindNameStart(const CString& strPath)
{
    // For "C:\maps\a.b" the result is 8, where "a.b" starts; 0 means that there is no folder.
    const char* pLast = FindLastChar(strPath.c_str(), '\\');
    return pLast ? size_t(pLast - strPath.c_str()) + 1 : 0;
}
}

void SetDialogAnswers(const DialogAnswers& answers) { g_Answers = answers; }
void HookMessageBox() { g_pfnMessageBox = ShowMessageBox; }

CString GetProgramName() { return FromQt(QCoreApplication::applicationName()); }

void MessageBeep(UINT) { QApplication::beep(); }

int AfxMessageBox(const char* szText, UINT nType) { return MessageBoxA(GetActiveWindow(), szText, GetProgramName().c_str(), nType); }

CFileDialog::CFileDialog(bool bOpen, const char* szDefaultExtension, const char* szFileName, DWORD nFlags, const char* szFilter,
                         WindowArg parent)
    : m_bOpen(bOpen), m_strExtension(szDefaultExtension ? szDefaultExtension : ""), m_strFileName(szFileName ? szFileName : ""),
      m_nFlags(nFlags), m_strFilter(szFilter ? szFilter : ""), m_hParent(parent)
{
    // Without a dot rfind gives npos, and npos + 1 is 0, so nothing is erased: "a", ".a" and "*.a"
    // all end as ".a". AddEnding appends it as it stands and relies on that dot.
    m_strExtension.erase(0, m_strExtension.rfind('.') + 1);   // also of "*.a"
    if (!m_strExtension.empty())
        m_strExtension.insert(0, 1, '.');
}

int CFileDialog::DoModal()
{
    ReleaseCapture();
    // Paths of an earlier run must not outlive a cancelled one.
    m_Paths.clear();
    const QStringList filters = ToNameFilters(m_strFilter);
    if (g_Answers.pfnFiles && g_Answers.pfnFiles(&m_Paths)) {
        // No filter was chosen by hand, so the first one stands in; without filters value(0) is
        // empty and just the default ending counts.
        if (!m_bOpen && !m_Paths.empty())
            m_Paths[0] = FromQt(AddEnding(ToQt(m_Paths[0]), filters, filters.value(0), ToQt(m_strExtension)));
        return m_Paths.empty() ? IDCANCEL : IDOK;
    }
    if (IsUnattended())
        return IDCANCEL;

    FileDialog dialog(GetDialogParent(m_hParent), ToQt(m_strExtension));
    // FileDialog::accept and FitColumns look for child widgets that a native dialog would not
    // have.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !(m_nFlags & OFN_OVERWRITEPROMPT));
    dialog.setAcceptMode(m_bOpen ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
    const bool bMustExist = m_bOpen && m_nFlags & OFN_FILEMUSTEXIST;
    // Choosing several files is tested first and implies that they exist, whatever
    // OFN_FILEMUSTEXIST says.
    dialog.setFileMode(m_nFlags & OFN_ALLOWMULTISELECT ? QFileDialog::ExistingFiles
                       : bMustExist                    ? QFileDialog::ExistingFile
                                                       : QFileDialog::AnyFile);
    if (!m_strTitle.empty())
        dialog.setWindowTitle(ToQt(m_strTitle));
    if (!filters.isEmpty())
        dialog.setNameFilters(filters);
    const size_t nName = FindNameStart(m_strFileName);
    // A folder in the file name goes before m_strInitialDir, and that before the last folder used.
    const CString strFolder = nName ? m_strFileName.substr(0, nName) : m_strInitialDir;
    dialog.setDirectory(QString::fromStdString(ToLinuxPath((strFolder.empty() ? g_strLastFolder : strFolder).c_str())));
    // Comes after setDirectory, since the name is looked up in the dialog's folder. A path that
    // ends in a backslash selects nothing.
    if (nName < m_strFileName.size())
        dialog.selectFile(FindSpelling(dialog.directory(), ToQt(m_strFileName.substr(nName))));
    FitColumns(dialog);

    if (ServeDialog(dialog) != QDialog::Accepted)
        return IDCANCEL;
    for (const QString& file : dialog.selectedFiles())
        m_Paths.push_back(ToDrivePath(QDir::cleanPath(file).toStdString()));
    if (!m_Paths.empty())
        SetLastFile(m_Paths[0]);
    // Counts from 1; without a match indexOf gives -1, so the result is 0.
    m_nFilter = int(filters.indexOf(dialog.selectedNameFilter())) + 1;
    return m_Paths.empty() ? IDCANCEL : IDOK;
}

void CFileDialog::SetLastFile(const CString& strPath)
{
    if (const size_t nName = FindNameStart(strPath))
        g_strLastFolder = strPath.substr(0, nName);
}

// Before DoModal, and after a cancelled one, this is the name given to the constructor.
CString CFileDialog::GetPathName() const { return m_Paths.empty() ? m_strFileName : m_Paths[0]; }
CString CFileDialog::GetFileName() const { return GetPathName().substr(FindNameStart(GetPathName())); }

CString CFileDialog::GetFileTitle() const
{
    const CString strName = GetFileName();
    const char* pDot = FindLastChar(strName.c_str(), '.');
    // Only the last ending goes: "a.b.c" has the title "a.b" and the extension "c".
    return pDot ? strName.substr(0, size_t(pDot - strName.c_str())) : strName;
}

CString CFileDialog::GetFileExt() const
{
    const CString strName = GetFileName();
    const char* pDot = FindLastChar(strName.c_str(), '.');
    return pDot ? pDot + 1 : "";
}

CColorDialog::CColorDialog(COLORREF nColor, DWORD, WindowArg parent) : m_nColor(nColor), m_hParent(parent) {}

int CColorDialog::DoModal()
{
    ReleaseCapture();
    // The hook gets the current colour and may change it in place; a cancelled dialog leaves it as
    // it was.
    if (g_Answers.pfnColor && g_Answers.pfnColor(&m_nColor))
        return IDOK;
    if (IsUnattended())
        return IDCANCEL;
    QColorDialog dialog(ToColor(m_nColor), GetDialogParent(m_hParent));
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    if (ServeDialog(dialog) != QDialog::Accepted)
        return IDCANCEL;
    m_nColor = FromColor(dialog.selectedColor());
    return IDOK;
}
