#include "base/Log.h"
