/*
 * Keeps equally sized pictures as premultiplied QImages in one store that copies of a list share.
 * Create cuts a resource strip into pictures or makes empty ones, and Draw hands a picture to a
 * CDC. The drag functions work on one global picture instead: BeginDrag makes its widget,
 * DragEnter names the window, places and shows it, DragMove and DragShow follow, and EndDrag
 * destroys it.
 */
#include "core.h"

#include <QIcon>
#include <QPixmap>
#include <algorithm>

// What is added, replaced or removed through one list shows in its copies, until Create gives that
// list a new store.
struct CImageList::Images
{
    SIZE size = {};
    std::vector<QImage> pictures;
};

namespace {
// A wrong index gives a null picture, so callers test isNull() instead of the range. The reference
// holds until the vector changes.
const QImage& GetPicture(const std::vector<QImage>& pictures, int i)
{
    static const QImage none;
    return i >= 0 && size_t(i) < pictures.size() ? pictures[size_t(i)] : none;
}

QImage MakeTransparent(QImage image, COLORREF nMask)
{
    // The mask is compared with whole pixel values, so they must not be premultiplied yet.
    image = image.convertToFormat(QImage::Format_ARGB32);
    if (nMask != COLORREF(-1)) {
        const QRgb nTransparent = ToColor(nMask).rgba();
        for (int y = 0; y < image.height(); ++y) {
            QRgb* pRow = reinterpret_cast<QRgb*>(image.scanLine(y));
            std::replace(pRow, pRow + image.width(), nTransparent, QRgb(0));
        }
    }
    return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

/// The picture under the pointer during a drag.
struct DragPicture
{
    // Null while nothing is dragged; DragMove and DragShow take their result from this.
    std::unique_ptr<QWidget> pWidget;
    // The point of the picture that stays under the pointer.
    QPoint hot;
    HWND hWnd = nullptr;

    void MoveTo(POINT point) const
    {
        // With the pointer at (500, 300) on the screen and a hot spot of (8, 8), the widget goes
        // to (492, 292).
        ClientToScreen(hWnd, &point);
        pWidget->move(QPoint(point.x, point.y) - hot);
    }
};
DragPicture g_Drag;

// Lets input through, so the windows below still get the mouse during the drag.
class DragWidget : public QWidget
{
public:
    explicit DragWidget(const QImage& image)
        : QWidget(nullptr, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput), m_Image(image)
    {
        // Showing the picture must not take the activation from the window being worked in.
        setAttribute(Qt::WA_ShowWithoutActivating);
        setAttribute(Qt::WA_TranslucentBackground);
        resize(image.size());
        // without a compositor the see-through pixels would be black
        setMask(QBitmap::fromImage(image.createAlphaMask()));
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setOpacity(0.7);
        painter.drawImage(0, 0, m_Image);
    }

private:
    QImage m_Image;
};
}

// The store exists from the start and a move is a copy too, so m_pImages is never null and the
// methods don't test it.
CImageList::CImageList() : m_pImages(std::make_shared<Images>()) {}
CImageList::~CImageList() = default;
CImageList::CImageList(const CImageList&) = default;
CImageList& CImageList::operator=(const CImageList&) = default;

bool CImageList::Create(UINT nImageRes)
{
    const ImageRes* pRes = FindImageRes(nImageRes);
    CBitmap strip;
    if (!pRes || !strip.LoadFile(FindResourceFile(pRes->szFile).c_str()))
        return false;
    const SIZE size = strip.GetSize();
    // The strip's height is the picture height; a width of 0 makes the whole strip one picture. A
    // strip of 64 x 16 with width 16 gives four.
    Create(pRes->nWidth ? pRes->nWidth : size.cx, size.cy);
    Add(strip, pRes->nMask);
    return true;
}

bool CImageList::Create(int w, int h, int nCount)
{
    // A new store, not a cleared one: copies of this list keep their old pictures.
    m_pImages = std::make_shared<Images>();
    m_pImages->size = {w, h};
    QImage empty(w, h, QImage::Format_ARGB32_Premultiplied);
    empty.fill(Qt::transparent);
    m_pImages->pictures.assign(size_t(std::max(0, nCount)), empty);
    return w > 0 && h > 0;
}

int CImageList::Add(const CBitmap& bitmap, COLORREF nMask)
{
    const int nFirst = GetImageCount();
    const SIZE size = m_pImages->size;
    const QImage strip = MakeTransparent(ToQt(bitmap), nMask);
    // A width of 0 would keep the loop below at x = 0 forever.
    if (strip.isNull() || size.cx <= 0)
        return -1;
    // With width 16, a strip of 40 gives pictures at 0 and 16 and its last 8 columns are dropped.
    // The test for x == 0 takes one picture even from a narrower strip; copy() fills the rest with
    // transparent pixels.
    for (int x = 0; x == 0 || x + size.cx <= strip.width(); x += size.cx)
        m_pImages->pictures.push_back(strip.copy(x, 0, size.cx, size.cy));
    return nFirst;
}

bool CImageList::Replace(int i, const CBitmap& bitmap, COLORREF nMask)
{
    if (i < 0 || i >= GetImageCount())
        return false;
    // Uses the top left part of the bitmap, one picture in size.
    m_pImages->pictures[size_t(i)] = MakeTransparent(ToQt(bitmap), nMask).copy(0, 0, m_pImages->size.cx, m_pImages->size.cy);
    return true;
}

void CImageList::Remove(int i)
{
    if (i < 0)
        m_pImages->pictures.clear();
    else if (i < GetImageCount())
        m_pImages->pictures.erase(m_pImages->pictures.begin() + i);
}

int CImageList::GetImageCount() const { return int(m_pImages->pictures.size()); }
SIZE CImageList::GetImageSize() const { return m_pImages->size; }
CBitmap CImageList::GetImage(int i) const { return FromQt(GetPicture(m_pImages->pictures, i)); }

void CImageList::Draw(CDC& dc, int i, int x, int y, UINT nStyle) const
{
    // A copy: painting on it detaches it from the stored picture, which stays without highlight.
    QImage image = GetPicture(m_pImages->pictures, i);
    if (image.isNull())
        return;
    if (nStyle & ILD_SELECTED) {
        QPainter painter(&image);
        // SourceAtop keeps the picture's own alpha, so the highlight doesn't fill its transparent
        // parts.
        painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
        QColor blend = ToColor(GetSysColor(COLOR_HIGHLIGHT));
        blend.setAlpha(128);
        painter.fillRect(image.rect(), blend);
    }
    dc.DrawImage(x, y, FromQt(image));
}

QIcon GetImageIcon(const CImageList& images, int i)
{
    const QImage image = ToQt(images.GetImage(i));
    return image.isNull() ? QIcon() : QIcon(QPixmap::fromImage(image));
}

bool CImageList::BeginDrag(int i, int nHotX, int nHotY) const
{
    const QImage& image = GetPicture(m_pImages->pictures, i);
    if (image.isNull())
        return false;
    // Still hidden until DragEnter. A picture left from an earlier drag is destroyed here.
    g_Drag.pWidget = std::make_unique<DragWidget>(image);
    g_Drag.hot = {nHotX, nHotY};
    return true;
}

bool CImageList::DragEnter(WindowArg window, POINT point)
{
    // Must be set before DragMove, which converts the point from this window's coordinates.
    g_Drag.hWnd = window;
    return DragMove(point) && DragShow(true);
}

bool CImageList::DragMove(POINT point)
{
    if (g_Drag.pWidget)
        g_Drag.MoveTo(point);
    return g_Drag.pWidget != nullptr;
}

bool CImageList::DragShow(bool bShow)
{
    if (g_Drag.pWidget)
        g_Drag.pWidget->setVisible(bShow);
    return g_Drag.pWidget != nullptr;
}

void CImageList::EndDrag() { g_Drag.pWidget.reset(); }
