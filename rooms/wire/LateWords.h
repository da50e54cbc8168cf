#pragma once

// Entries among the values that a change of the room's properties expects. They come with what somebody said before
// their line was back. Others may have said something newer of the same meanwhile, which then stays.
namespace Protocol {
inline constexpr const char* SaidAt = "said at";          // in milliseconds of the rooms' clock
inline constexpr const char* SeesTheirs = "sees theirs";  // the sender shows what the others said, not their own
}  // namespace Protocol
