// Everything of the window layer.
#pragma once

#include "clipboard.h"
#include "controls.h"
#include "dialogs.h"
#include "gdi.h"
#include "menu.h"
#include "messages.h"
#include "resources.h"
#include "window.h"
