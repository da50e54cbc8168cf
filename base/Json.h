#pragma once
#include <nlohmann/json.hpp>

// A document as a tree. Members keep their order.
using Json = nlohmann::ordered_json;
