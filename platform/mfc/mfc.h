// Everything of the application framework.
#pragma once
#include "frame.h"
#include "ole.h"
