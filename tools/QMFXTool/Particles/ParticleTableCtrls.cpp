/*
 * Sends the generator WM_FX_MARK_MODIFIED with 1 whenever a graph or colour table changes.
 */
#include "ParticleTableCtrls.h"
#include "FXToolManager.h"
#include "messages.h"

static void TellGenerator() { Manager().SendToGenerator(WM_FX_MARK_MODIFIED, 1); }

void CPtcCtrlTableGraph::OnTableChanged() { TellGenerator(); }
void CPtcCtrlTableColor::OnTableChanged() { TellGenerator(); }
