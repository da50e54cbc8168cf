// What tests read beside base/Precompiled.h, compiled once together with it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
