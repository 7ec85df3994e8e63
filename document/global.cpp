#include "workspace.h"

// This library has no load routine of its own.
GBL* gbl = KRT_get_global();
