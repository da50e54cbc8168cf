#pragma once
#include <cstdint>

// Drawings on boards, as far as the room server has to know them: it keeps the strokes, and tells everybody, the author
// included, in its own order what is drawn, undone and cleared.
namespace Drawing {

// A finished stroke, kept: a table with its board, author, group and bytes. To remove: board, author and group of one's
// own, or a board alone, which clears it. With an author of 0 it loses what was drawn by people who neither host nor
// make the scene. Both are for those who lead, and for the device that decides: others ask that.
inline constexpr uint8_t Stroke = 60, BoardKey = 0, AuthorKey = 1, GroupKey = 2, DataKey = 3;

// Bytes: what it is, the board, and what belongs to that. People send pieces of what they are drawing, the room the
// rest: a stroke is cancelled when it has no place for that.
inline constexpr uint8_t Message = 61;
enum class Kind : uint8_t { Piece = 1, Undo, Clear, Cancel };

inline constexpr int32_t BoardsOfAView = 8;          // the numbers of a thing's boards begin at its own times this
inline constexpr uint32_t IdAt = 1;                  // in the bytes of a stroke: its number among the author's
inline constexpr uint32_t MostBytes = 18 + 4 * 960;  // of a stroke; longer lines are several

}  // namespace Drawing
