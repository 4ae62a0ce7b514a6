#include "SpinNumberItem.h"

constexpr int SPIN_WIDTH = 15;

/// Steps its item in place of a position of its own.
class CSpinNumberItem::Spin : public CSpinButtonCtrl
{
public:
    MESSAGE_MAP;

    explicit Spin(CSpinNumberItem& item) : m_Item(item) {}

private:
    void OnDeltaPos(NMHDR* pHeader, LRESULT* pResult)
    {
        *pResult = 1;
        m_Item.GetGrid()->EndEdit(true);   // the step begins at what was typed
        if (GetCapture() != this)
            return;   // a message about that has ended the press
        const long long nValue = static_cast<long long>(m_Item.GetNumber()) + reinterpret_cast<const NMUPDOWN*>(pHeader)->iDelta;
        m_Item.OnValueChanged(std::to_string(nValue).c_str());
    }
    CSpinNumberItem& m_Item;
};

const MsgMap& CSpinNumberItem::Spin::Map()
{
    static const MsgMap map{CSpinButtonCtrl::Map, {ReflectNotify<&Spin::OnDeltaPos>(UDN_DELTAPOS)}};
    return map;
}

CSpinNumberItem::CSpinNumberItem(const char* szCaption, int nMin, int nMax)
    : CXTPPropertyGridItemNumber(szCaption), m_nMin(nMin), m_nMax(nMax)
{}

CSpinNumberItem::~CSpinNumberItem() = default;

void CSpinNumberItem::OnValueChanged(const char* szValue)
{
    long long nValue = strtoll(szValue, nullptr, 10);
    if (m_nMax != -1 && nValue > m_nMax)
        nValue = m_nMax;
    if (m_nMin != -1 && nValue < m_nMin)
        nValue = m_nMin;
    CXTPPropertyGridItemNumber::OnValueChanged(std::to_string(nValue).c_str());
}

void CSpinNumberItem::OnSelect()
{
    const RECT value = GetValueRect();
    if (IsReadOnly() || value.right <= value.left)
        return;
    const RECT rect = {value.right + 1, value.top, value.right + 1 + SPIN_WIDTH, value.bottom};
    if (!m_pSpin)
        m_pSpin = std::make_unique<Spin>(*this);
    if (!m_pSpin->m_hWnd)
        m_pSpin->Create(UDS_ARROWKEYS, rect, GetGrid(), 0);
    m_pSpin->SetRange(0, 100);
    m_pSpin->MoveWindow(rect);
    m_pSpin->ShowWindow(SW_SHOWNA);
}

void CSpinNumberItem::OnDeselect()
{
    if (m_pSpin && m_pSpin->m_hWnd)
        m_pSpin->ShowWindow(SW_HIDE);
}

RECT CSpinNumberItem::GetValueRect() const
{
    RECT rect = CXTPPropertyGridItemNumber::GetValueRect();
    if (IsSelected() && !IsReadOnly() && rect.right - rect.left > SPIN_WIDTH + 2)
        rect.right -= SPIN_WIDTH + 2;
    return rect;
}
