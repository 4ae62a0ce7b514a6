/*
 * Draws on windows and bitmaps through Qt's painter behind the calls of a Windows device context.
 * Each context keeps its pen, font, origin, clip and so on in its State, while the painter belongs
 * to the Surface and is shared by the contexts that draw there. Drawing calls get the painter from
 * Begin, which applies the State when it is not the one in force, and afterwards report the area
 * to Drawn. Drawn passes it to Touch for a plain window, or collects it for a window with a
 * picture of its own, which receives the pixels when the context is destroyed.
 */
#include "core.h"

#include <QStyle>
#include <QStyleOption>
#include <algorithm>
#include <cmath>

struct CBitmap::Pixels
{
    Surface surface;
};

// Built at the first call and kept until the program ends, so the reference may be held.
const CFont& DefaultGuiFont()
{
    static const CFont font;
    return font;
}

QFont ToQt(const CFont& font)
{
    constexpr const char* szFixedWidth = "NanumGothicCoding";   // has Latin and Korean too
    // Else each script has its own: the Korean one draws backslashes as won signs.
    QFont made(font.m_strFace == szFixedWidth ? QStringList{szFixedWidth} : QStringList{"Liberation Sans", "NanumGothic", "IPAGothic"});
    // Qt refuses a pixel size of 0 or less.
    made.setPixelSize(std::max(1, font.m_nPixels));
    made.setBold(font.m_bBold);
    return made;
}

// The right and bottom edges of a RECT lie outside it: {10, 10, 30, 20} becomes 20 by 10 pixels.
QRect ToQt(const RECT& r) { return QRect(r.left, r.top, r.right - r.left, r.bottom - r.top); }

// Bitmaps

CBitmap::CBitmap() : m_pPixels(std::make_unique<Pixels>()) {}
CBitmap::~CBitmap() = default;

CBitmap::CBitmap(int w, int h) : CBitmap()
{
    // A negative or zero side gives a null image, for which IsEmpty is true.
    m_pPixels->surface.image = QImage(std::max(0, w), std::max(0, h), QImage::Format_ARGB32_Premultiplied);
    m_pPixels->surface.image.fill(Qt::black);
}

CBitmap::CBitmap(const CBitmap& other) : CBitmap() { *this = other; }

CBitmap& CBitmap::operator=(const CBitmap& other)
{
    if (this == &other)
        return *this;
    // Both surfaces are ended before the image is replaced. The assignment shares the pixels; Qt
    // copies them when one side is written to.
    other.m_pPixels->surface.End();
    m_pPixels->surface.End();
    m_pPixels->surface.image = other.m_pPixels->surface.image;
    return *this;
}

// Makes the pixels of the resource's mask colour transparent. When the resource is unknown or its
// file can't be read, the bitmap stays as it was.
bool CBitmap::Load(UINT nImageRes)
{
    const ImageRes* pRes = FindImageRes(nImageRes);
    if (!pRes || !LoadFile(FindResourceFile(pRes->szFile).c_str()))
        return false;
    if (pRes->nMask == COLORREF(-1))
        return true;
    const QRgb nMask = ToColor(pRes->nMask).rgba();
    // Compared without premultiplied alpha and as whole values: a pixel matches when its colour
    // and its alpha both equal the mask's.
    QImage image = m_pPixels->surface.image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        QRgb* pRow = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::replace(pRow, pRow + image.width(), nMask, QRgb(0));
    }
    m_pPixels->surface.image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return true;
}

bool CBitmap::LoadFile(const char* szPath)
{
    QImage image;
    // Loaded into a local image first, so a failure leaves the old pixels in place.
    if (!*szPath || !image.load(QString::fromStdString(ToLinuxPath(szPath))))
        return false;
    m_pPixels->surface.End();
    m_pPixels->surface.image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return true;
}

SIZE CBitmap::GetSize() const { return {m_pPixels->surface.image.width(), m_pPixels->surface.image.height()}; }
bool CBitmap::IsEmpty() const { return m_pPixels->surface.image.isNull(); }

// Points to the row's premultiplied ARGB pixels. scanLine first separates the image from copies
// that share its pixels, so writing here does not change them. The row must exist: y is not
// checked against the height.
DWORD* CBitmap::GetRow(int y)
{
    m_pPixels->surface.End();
    return reinterpret_cast<DWORD*>(m_pPixels->surface.image.scanLine(y));
}

const DWORD* CBitmap::GetRow(int y) const
{
    m_pPixels->surface.End();
    return reinterpret_cast<const DWORD*>(m_pPixels->surface.image.constScanLine(y));
}

QImage ToQt(const CBitmap& bitmap)
{
    bitmap.GetPixels()->surface.End();
    return bitmap.GetPixels()->surface.image;
}

CBitmap FromQt(const QImage& image)
{
    CBitmap bitmap;
    bitmap.GetPixels()->surface.image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return bitmap;
}

// Device contexts

struct CDC::State
{
    // What SaveDC and RestoreDC copy. The target, the picture flag and the drawn area stay
    // outside, as they belong to the context's whole life.
    struct Values
    {
        CPen pen;
        CBrush brush;
        CFont font;
        COLORREF nText = 0;
        COLORREF nBack = RGB(255, 255, 255);
        int nBackMode = OPAQUE;
        int nRop = R2_COPYPEN;
        QPoint origin;
        // Where the next LineTo starts, before the origin is added.
        QPoint at;
        std::optional<QRegion> clip;   // without the origin
    };
    Values now;
    std::vector<Values> saved;
    HWND hWnd = nullptr;
    Surface* pBitmap = nullptr;
    bool bPicture = false;   // the window's picture is the device's; read before the first drawing
    // In surface coordinates, the origin included; the destructor hands this area to the picture
    // hooks.
    QRect drawn;

    // Looked up anew at each call, because the window may be destroyed while the context lives.
    Surface* GetSurface() const
    {
        if (pBitmap)
            return pBitmap;
        Window* pWindow = Find(hWnd);
        return pWindow && pWindow->bHost ? &pWindow->surface : nullptr;
    }

    /// The painter with this context's state; null: nothing to draw on.
    QPainter* Begin()
    {
        Surface* pSurface = GetSurface();
        if (!pSurface || pSurface->image.isNull())
            return nullptr;
        // GetPixel and a StretchBlt source come through here too, so reading also fetches the
        // picture first.
        if (!bPicture && hWnd && HasPicture(hWnd)) {
            bPicture = true;
            ReadPicture(*Find(hWnd));
        }
        if (!pSurface->pPainter)
            pSurface->pPainter = std::make_unique<QPainter>(&pSurface->image);
        // pUser names the State that the painter carries now. Several drawing calls in a row from
        // one unchanged context thus apply it once.
        if (pSurface->pUser != this) {
            pSurface->pUser = this;
            Apply(*pSurface->pPainter);
        }
        return pSurface->pPainter.get();
    }

    void Apply(QPainter& painter) const
    {
        // The clip is kept in surface coordinates, so it is set before the translation. After it,
        // with an origin of (10, 0), a clip that begins at x = 50 would land at 60.
        painter.resetTransform();
        if (now.clip)
            painter.setClipRegion(*now.clip);
        else
            painter.setClipping(false);
        painter.translate(now.origin);
        painter.setFont(ToQt(now.font));
        // Indexed by the mode itself, so the order must follow the R2 constants; SetROP2 clamps
        // the mode to this range.
        static constexpr QPainter::CompositionMode modes[] = {QPainter::CompositionMode_SourceOver, QPainter::RasterOp_SourceOrDestination,
                                                              QPainter::RasterOp_SourceXorDestination, QPainter::RasterOp_NotDestination};
        painter.setCompositionMode(modes[now.nRop]);
        painter.setPen(MakePen());
        painter.setBrush(ToColor(now.brush.m_nColor));
    }

    QPen MakePen() const
    {
        if (now.pen.m_nStyle == PS_NULL)
            return QPen(Qt::NoPen);
        // A width of 0 draws one pixel wide.
        QPen pen(ToColor(now.pen.m_nColor), std::max(1, now.pen.m_nWidth));
        pen.setCapStyle(now.pen.m_nWidth > 1 ? Qt::RoundCap : Qt::SquareCap);
        pen.setJoinStyle(Qt::MiterJoin);
        // Qt counts dash lengths in pen widths: a dashed pen of width 2 draws 8 pixels and skips
        // 6.
        if (now.pen.m_nStyle == PS_DOT)
            pen.setDashPattern({1, 2});
        else if (now.pen.m_nStyle == PS_DASH)
            pen.setDashPattern({4, 3});
        // Other caps lengthen each dash by half a width at both ends, which would turn the dots' 1
        // on, 2 off into 2 on, 1 off.
        if (now.pen.m_nStyle != PS_SOLID)
            pen.setCapStyle(Qt::FlatCap);
        return pen;
    }

    /// Notes that the painter's state is out of date: the next drawing call applies it.
    void Changed()
    {
        // If another State is in force, Begin will apply this one anyway.
        if (Surface* pSurface = GetSurface(); pSurface && pSurface->pUser == this)
            pSurface->pUser = nullptr;
    }

    // Takes the rectangle before the origin is added, and needs a surface, so it is called after a
    // successful Begin. With an origin of (5, 5), a 10 by 10 rectangle at (0, 0) becomes 12 by 12
    // at (4, 4), then is cut to the clip and the surface.
    void Drawn(const QRect& rect)
    {
        QRect pixels = rect.normalized().adjusted(-1, -1, 1, 1).translated(now.origin);
        if (now.clip)
            pixels &= now.clip->boundingRect();
        pixels &= GetSurface()->GetRect();
        if (pixels.isEmpty())
            return;
        if (bPicture)
            drawn |= pixels;
        else if (Window* pWindow = Find(hWnd))
            Touch(*pWindow, pixels);
    }

    // Without a clip of its own this is the whole surface, and without a surface an empty region.
    QRegion Clip() const
    {
        const Surface* pSurface = GetSurface();
        const QRegion all(pSurface ? pSurface->GetRect() : QRect());
        return now.clip ? *now.clip & all : all;
    }
};

CDC::CDC(WindowArg window) : m_pState(std::make_unique<State>())
{
    m_pState->hWnd = window;
    if (const Window* pWindow = Find(window))
        m_pState->now.font = pWindow->pFont ? *pWindow->pFont : DefaultGuiFont();
}

CDC::CDC(CBitmap& bitmap) : m_pState(std::make_unique<State>()) { m_pState->pBitmap = &bitmap.GetPixels()->surface; }

CDC::~CDC()
{
    Surface* pSurface = m_pState->GetSurface();
    if (!pSurface)
        return;
    // The surface must not go on naming this State once it is gone: a later one at the same
    // address would pass for the one in force. With a picture, the drawing must also be finished
    // before its pixels are read below.
    if (pSurface->pUser == m_pState.get() || m_pState->bPicture)
        pSurface->End();
    const QRect rect = pSurface->ToPixels(m_pState->drawn) & pSurface->image.rect();
    // Asked again, since the window may have lost its picture since the first drawing.
    if (!rect.isEmpty() && HasPicture(m_pState->hWnd)) {
        const QImage& image = pSurface->image;
        // Four bytes a pixel. The hook gets the image's full row length, because the rectangle's
        // rows lie inside longer ones.
        const uchar* pFirst = image.constScanLine(rect.top()) + rect.left() * 4;
        GetPictureHooks()->pfnDraw(m_pState->hWnd, FromQt(rect), reinterpret_cast<const DWORD*>(pFirst), int(image.bytesPerLine()));
    }
}

int CDC::SaveDC()
{
    m_pState->saved.push_back(m_pState->now);
    return int(m_pState->saved.size());
}

void CDC::RestoreDC(int nState)
{
    auto& saved = m_pState->saved;
    // Positive numbers are those that SaveDC returned, from 1; negative ones count back from the
    // latest. With three saved, 2 gives index 1 and -1 gives index 2. Both 0 and -4 wrap to huge
    // values and are ignored.
    const size_t i = nState < 0 ? saved.size() + size_t(nState) : size_t(nState - 1);
    if (i >= saved.size())
        return;
    m_pState->now = saved[i];
    // Drops the restored state and those saved after it.
    saved.resize(i);
    m_pState->Changed();
}

void CDC::SetPen(const CPen& pen)
{
    m_pState->now.pen = pen;
    m_pState->Changed();
}

void CDC::SetBrush(const CBrush& brush)
{
    m_pState->now.brush = brush;
    m_pState->Changed();
}

void CDC::SetFont(const CFont& font)
{
    m_pState->now.font = font;
    m_pState->Changed();
}

const CFont& CDC::GetFont() const { return m_pState->now.font; }
// The text and ground colours need no Changed: TextOut and DrawText read them at each call and the
// painter does not hold them.
COLORREF CDC::SetTextColor(COLORREF nColor) { return std::exchange(m_pState->now.nText, nColor); }
COLORREF CDC::GetTextColor() const { return m_pState->now.nText; }
COLORREF CDC::SetBkColor(COLORREF nColor) { return std::exchange(m_pState->now.nBack, nColor); }
int CDC::SetBkMode(int nMode) { return std::exchange(m_pState->now.nBackMode, nMode); }

int CDC::SetROP2(int nMode)
{
    m_pState->Changed();
    return std::exchange(m_pState->now.nRop, std::clamp(nMode, int(R2_COPYPEN), int(R2_NOT)));
}

void CDC::MoveTo(int x, int y) { m_pState->now.at = {x, y}; }

void CDC::LineTo(int x, int y)
{
    // The position moves even when nothing can be drawn, so later lines still start in the right
    // place.
    const QPoint from = std::exchange(m_pState->now.at, QPoint(x, y));
    const QPoint way = m_pState->now.at - from;
    // The longer side gives the number of pixels. From (0, 0) to (10, 4) there are 10 steps, and
    // the last pixel drawn is (9, 4), as 3.6 rounds up.
    const int nSteps = std::max(std::abs(way.x()), std::abs(way.y()));
    QPainter* p = nSteps ? m_pState->Begin() : nullptr;
    if (!p || m_pState->now.pen.m_nStyle == PS_NULL)
        return;
    // the last pixel is left out, so that lines that follow one another draw each pixel once
    const QPoint last(from.x() + int(std::lround(double(way.x()) * (nSteps - 1) / nSteps)),
                      from.y() + int(std::lround(double(way.y()) * (nSteps - 1) / nSteps)));
    const int nWidth = std::max(1, m_pState->now.pen.m_nWidth);
    // Straight thin lines are filled, to hit exact pixels. Both ends are joined in because
    // normalized() loses them on a backward line: from x = 5 to 2 it yields 3 to 4.
    if (nWidth == 1 && m_pState->now.pen.m_nStyle == PS_SOLID && (from.x() == last.x() || from.y() == last.y()))
        p->fillRect(QRect(from, last).normalized() | QRect(from, from) | QRect(last, last), ToColor(m_pState->now.pen.m_nColor));
    else
        p->drawLine(from, last);
    // Grown by the pen's width to cover thick lines and their caps.
    m_pState->Drawn(QRect(from, QSize(1, 1)).united(QRect(last, QSize(1, 1))).adjusted(-nWidth, -nWidth, nWidth, nWidth));
}

// Drawn with LineTo, so the pixel at the last point is left out; the current position is put back
// afterwards.
void CDC::Polyline(const POINT* pPoints, int nCount)
{
    const QPoint at = m_pState->now.at;
    for (int i = 0; i < nCount; ++i)
        i ? LineTo(pPoints[i]) : MoveTo(pPoints[i]);
    m_pState->now.at = at;
}

void CDC::Polygon(const POINT* pPoints, int nCount)
{
    QPainter* p = m_pState->Begin();
    if (!p)
        return;
    QPolygon polygon;
    for (int i = 0; i < nCount; ++i)
        polygon << QPoint(pPoints[i].x, pPoints[i].y);
    p->drawPolygon(polygon);
    m_pState->Drawn(polygon.boundingRect());
}

void CDC::Rectangle(const RECT& rect)
{
    QPainter* p = m_pState->Begin();
    const QRect r = ToQt(rect).normalized();
    if (!p || r.isEmpty())
        return;
    // Qt's outline reaches one pixel past the given size. For {0, 0, 10, 10} the edges thus fall
    // on 0 and 9, inside the RECT.
    p->drawRect(r.adjusted(0, 0, -1, -1));
    m_pState->Drawn(r);
}

void CDC::Ellipse(const RECT& rect)
{
    QPainter* p = m_pState->Begin();
    const QRect r = ToQt(rect).normalized();
    if (!p || r.isEmpty())
        return;
    p->drawEllipse(r.adjusted(0, 0, -1, -1));
    m_pState->Drawn(r);
}

void CDC::SetPixel(int x, int y, COLORREF nColor) { FillSolidRect({x, y, x + 1, y + 1}, nColor); }

COLORREF CDC::GetPixel(int x, int y) const
{
    // Begin is called for its effect, so that a window's own picture is read before the pixel is.
    Surface* pSurface = m_pState->Begin() ? m_pState->GetSurface() : nullptr;
    // The image is read directly, without the painter, so the origin has to be added by hand.
    const QPoint at = QPoint(x, y) + m_pState->now.origin;
    if (!pSurface || !pSurface->GetRect().contains(at))
        return COLORREF(-1);
    const QPoint first = pSurface->ToPixels(QRect(at, QSize(1, 1))).topLeft();
    const QRgb nPixel = reinterpret_cast<const QRgb*>(pSurface->image.constScanLine(first.y()))[first.x()];
    return RGB(qRed(nPixel), qGreen(nPixel), qBlue(nPixel));
}

void CDC::FillSolidRect(const RECT& rect, COLORREF nColor)
{
    QPainter* p = m_pState->Begin();
    const QRect r = ToQt(rect);
    // Unlike in Rectangle, a rectangle with swapped edges is not turned round: it draws nothing.
    if (!p || r.isEmpty())
        return;
    p->fillRect(r, ToColor(nColor));
    m_pState->Drawn(r);
}

void CDC::Draw3dRect(const RECT& r, COLORREF nTopLeft, COLORREF nBottomRight)
{
    // The top and left edges stop one pixel short, so the top right and bottom left corners take
    // the second colour. In {0, 0, 10, 10} the top edge covers x = 0 to 8, and the right one fills
    // x = 9.
    FillSolidRect({r.left, r.top, r.right - 1, r.top + 1}, nTopLeft);
    FillSolidRect({r.left, r.top, r.left + 1, r.bottom - 1}, nTopLeft);
    FillSolidRect({r.right - 1, r.top, r.right, r.bottom}, nBottomRight);
    FillSolidRect({r.left, r.bottom - 1, r.right, r.bottom}, nBottomRight);
}

void CDC::FrameRect(const RECT& rect, COLORREF nColor) { Draw3dRect(rect, nColor, nColor); }

void CDC::DrawFocusRect(const RECT& rect)
{
    QPainter* p = m_pState->Begin();
    const QRect r = ToQt(rect).adjusted(0, 0, -1, -1);
    if (!p || r.isEmpty())
        return;
    // Begin will not apply the State again while it is in force, so the painter must be handed
    // back as it was, or the next shape would get this dotted pen.
    p->save();
    QPen pen(QColor(96, 96, 96), 1, Qt::CustomDashLine, Qt::FlatCap);
    pen.setDashPattern({1, 1});
    p->setPen(pen);
    p->setBrush(Qt::NoBrush);
    p->drawRect(r);
    p->restore();
    m_pState->Drawn(r);
}

void CDC::DrawButtonFrame(const RECT& rect, bool bFlat, bool bPressed)
{
    QPainter* p = m_pState->Begin();
    const QRect r = ToQt(rect);
    if (!p || r.isEmpty())
        return;
    // The flat frame looks the same whether pressed or not.
    if (bFlat) {
        FillSolidRect(rect, GetSysColor(COLOR_BTNFACE));
        FrameRect(rect, GetSysColor(COLOR_BTNSHADOW));
        return;
    }
    QStyleOptionButton option;
    option.rect = r;
    option.palette = QApplication::palette();
    option.state = QStyle::State_Enabled | (bPressed ? QStyle::State_Sunken : QStyle::State_Raised);
    p->save();
    QApplication::style()->drawControl(QStyle::CE_PushButtonBevel, &option, p);
    p->restore();
    m_pState->Drawn(r);
}

void CDC::TextOut(int x, int y, const char* szText)
{
    QPainter* p = m_pState->Begin();
    const QString text = ToQt(szText);
    if (!p || text.isEmpty())
        return;
    const QFontMetrics metrics(p->font());
    const QRect r(x, y, metrics.horizontalAdvance(text), metrics.height());
    // The ground covers the text's full advance and line height, not just its glyphs.
    if (m_pState->now.nBackMode == OPAQUE)
        p->fillRect(r, ToColor(m_pState->now.nBack));
    const QPen pen = p->pen();
    p->setPen(ToColor(m_pState->now.nText));
    // y is the top of the text, but Qt wants the baseline, hence the ascent.
    p->drawText(x, y + metrics.ascent(), text);
    p->setPen(pen);
    m_pState->Drawn(r);
}

int CDC::DrawText(const char* szText, const RECT& rect, UINT nFormat)
{
    RECT copy = rect;
    return DrawText(szText, &copy, nFormat);
}

// Returns the height of the text, not of the rectangle. With DT_CALCRECT it measures without
// drawing, which works without a surface too; otherwise a missing surface gives 0.
int CDC::DrawText(const char* szText, RECT* pRect, UINT nFormat)
{
    int nFlags = nFormat & DT_CENTER ? Qt::AlignHCenter : nFormat & DT_RIGHT ? Qt::AlignRight : Qt::AlignLeft;
    const bool bLine = nFormat & DT_SINGLELINE;
    // Vertical centring and bottom alignment count for single lines; other text starts at the top.
    nFlags |= bLine && nFormat & DT_VCENTER ? Qt::AlignVCenter : bLine && nFormat & DT_BOTTOM ? Qt::AlignBottom : Qt::AlignTop;
    nFlags |=
        (bLine ? Qt::TextSingleLine : 0) | (nFormat & DT_WORDBREAK ? Qt::TextWordWrap : 0) | (nFormat & DT_NOCLIP ? Qt::TextDontClip : 0);
    // Without DT_NOPREFIX the mark before a mnemonic is removed and no underline drawn: "&File"
    // appears as "File".
    nFlags |= nFormat & DT_NOPREFIX ? 0 : Qt::TextHideMnemonic;
    nFlags |= Qt::TextExpandTabs;

    QString text = ToQt(szText);
    const QFontMetrics metrics(ToQt(m_pState->now.font));
    QRect r = ToQt(*pRect);
    if (nFormat & DT_CALCRECT) {
        // The given width limits the text just when words may wrap; 100000 stands for no limit.
        const QRect room(r.topLeft(), QSize(nFormat & DT_WORDBREAK ? std::max(1, r.width()) : 100000, 100000));
        const QRect needed = metrics.boundingRect(room, (nFlags & ~Qt::AlignHorizontal_Mask) | Qt::AlignLeft, text);
        *pRect = {r.left(), r.top(), r.left() + needed.width(), r.top() + needed.height()};
        return needed.height();
    }
    QPainter* p = m_pState->Begin();
    if (!p)
        return 0;
    if (nFormat & DT_END_ELLIPSIS)
        text = metrics.elidedText(text, Qt::ElideRight, r.width());
    const QRect drawn = metrics.boundingRect(r, nFlags, text);
    // Text that may leave the rectangle gets its ground out there as well; otherwise the ground is
    // cut to the rectangle.
    if (m_pState->now.nBackMode == OPAQUE)
        p->fillRect(nFormat & DT_NOCLIP ? drawn : drawn & r, ToColor(m_pState->now.nBack));
    const QPen pen = p->pen();
    p->setPen(ToColor(m_pState->now.nText));
    p->drawText(r, nFlags, text);
    p->setPen(pen);
    m_pState->Drawn(nFormat & DT_NOCLIP ? drawn | r : r);
    return drawn.height();
}

SIZE CDC::GetTextExtent(const char* szText) const
{
    const QFontMetrics metrics(ToQt(m_pState->now.font));
    return {metrics.horizontalAdvance(ToQt(szText)), metrics.height()};
}

void CDC::BitBlt(int x, int y, int w, int h, CDC& source, int sx, int sy) { StretchBlt(x, y, w, h, source, sx, sy, w, h); }

void CDC::StretchBlt(int x, int y, int w, int h, CDC& source, int sx, int sy, int sw, int sh)
{
    Surface* pSource = source.m_pState->Begin() ? source.m_pState->GetSurface() : nullptr;
    if (!pSource)
        return;
    const QRect part = pSource->ToPixels(QRect(sx, sy, sw, sh).translated(source.m_pState->now.origin));
    // Must precede the target's Begin: when both contexts share a surface, ending it later would
    // take away the painter just obtained.
    pSource->End();
    // Within one surface the part is copied first, so that overlapping areas do not read pixels
    // already overwritten. The copy starts at its own (0, 0), so its whole rectangle is then the
    // source.
    const QImage image = pSource == m_pState->GetSurface() ? pSource->image.copy(part) : pSource->image;
    QPainter* p = m_pState->Begin();
    if (!p)
        return;
    p->drawImage(QRect(x, y, w, h), image, pSource == m_pState->GetSurface() ? image.rect() : part);
    m_pState->Drawn(QRect(x, y, w, h));
}

void CDC::DrawImage(int x, int y, const CBitmap& bitmap)
{
    const SIZE size = bitmap.GetSize();
    DrawImage({x, y, x + size.cx, y + size.cy}, bitmap, {0, 0, size.cx, size.cy});
}

void CDC::DrawImage(const RECT& rect, const CBitmap& bitmap, const RECT& part, int nOpacity)
{
    // A bitmap is not drawn onto itself; StretchBlt can do that through a copy.
    if (&bitmap.GetPixels()->surface == m_pState->GetSurface())
        return;
    QPainter* p = m_pState->Begin();
    if (!p)
        return;
    p->setOpacity(std::clamp(nOpacity, 0, 255) / 255.0);
    p->drawImage(ToQt(rect), ToQt(bitmap), ToQt(part));
    // Apply does not set the opacity, so a value left here would fade later drawing.
    p->setOpacity(1);
    m_pState->Drawn(ToQt(rect));
}

void CDC::IntersectClipRect(const RECT& rect)
{
    // Starts from the whole surface if there is no clip yet. Repeated calls can just shrink the
    // area; RestoreDC brings back a larger one.
    m_pState->now.clip = m_pState->Clip() & ToQt(rect).translated(m_pState->now.origin);
    m_pState->Changed();
}

void CDC::ExcludeClipRect(const RECT& rect)
{
    m_pState->now.clip = m_pState->Clip() - ToQt(rect).translated(m_pState->now.origin);
    m_pState->Changed();
}

// Turned back into the caller's coordinates: with an origin of (10, 0), a clip that begins at
// surface x = 10 is reported at 0.
RECT CDC::GetClipBox() const { return FromQt(m_pState->Clip().boundingRect().translated(-m_pState->now.origin)); }

// An existing clip stays where it is on the surface; just later drawing and clip rectangles move.
POINT CDC::SetWindowOrigin(int x, int y)
{
    const QPoint before = std::exchange(m_pState->now.origin, QPoint(x, y));
    m_pState->Changed();
    return {before.x(), before.y()};
}

HWND CDC::GetWindow() const { return m_pState->hWnd; }
