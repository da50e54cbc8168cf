#pragma once
namespace Headset { inline bool Running() { return false; } }
