/*
 * Passes a prop's questions on to the kernel by object index, and to the world by type index; a
 * gate keeps its own state number.
 */
#include "QmProp.h"

#include "QmWorld.h"
#include "twkernel.h"
#include "twobject.h"
#include "twobjectmessages.h"

namespace {
CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }
}

// The kernel's object goes with the prop, so no two props may share an index.
CQmProp::~CQmProp() { Kernel().DeleteObject(m_nObjectIndex); }

void CQmProp::Render() { Kernel().UpdateObject(m_nObjectIndex, nullptr); }

const PROP_TYPE_DATA* CQmProp::GetTypeData() const { return CQmWorld::GetInstance()->GetPropTypeData(m_nTypeIndex); }

bool CQmProp::IsBreakable() const { return GetTypeData()->nBroken != 0; }

bool CQmProp::IsDynamic() const { return GetTypeData()->nDynamic != 0; }

int CQmProp::GetBookingCount() const { return int(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_BOOKING_DUMMY_COUNT)); }

const float* CQmProp::GetBooking(int i) const
{
    // The message returns an address as an integer, hence the cast.
    return reinterpret_cast<const float*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_BOOKING_DUMMY, i));
}

const D3DXMATRIX* CQmProp::GetEngineMatrix() const { return Kernel().GetObject(m_nObjectIndex)->GetObjectMatrix(); }

// The height stays unwritten, so look at the result first.
bool CQmProp::GetHeightAt(float, float, float*) { return false; }

void CQmGateProp::Open() { m_nState = 1; }

void CQmGateProp::Close() { m_nState = 3; }

// Only state 2 counts: right after Open the state is 1 and this is still false.
bool CQmGateProp::IsOpen() const { return m_nState == 2; }
