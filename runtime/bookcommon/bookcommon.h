// The small accounting helpers that every program shares.
#pragma once
#include <ctime>
#include "pch.h"
#include "screen.h"
#include "keyentry.h"
#include "rec/one.h"
