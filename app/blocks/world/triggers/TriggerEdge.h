#pragma once
#include <cstdint>
#include <string_view>

// When a trigger fires for something that lasts: being near, touching, holding.
enum class TriggerEdge : uint8_t { Starts, Ends, While };

// Reads the word that a block chose, in any case: "Enters", "Lets go", "While touching".
TriggerEdge ParseEdge(std::string_view action, TriggerEdge otherwise = TriggerEdge::Starts);
