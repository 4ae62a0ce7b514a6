#pragma once

#include "wintypes.h"
#include "wintext.h"
#include "winpath.h"
#include "winfile.h"
#include "wintime.h"
#include "winsync.h"
#include "winsystem.h"
#include "winkeys.h"
