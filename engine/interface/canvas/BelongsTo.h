#pragma once
#include "engine/scene/Component.h"

// On an item of a column: what it belongs to, which says how far it stands from its neighbours, whatever the spacing of
// that column. It is set while the column is filled. Lists whose items are all near one another keep their spacing, but
// for the headings in them. A group without a plate begins as its first item does, and an empty one takes no room.
struct BelongsTo final : Component {
  static constexpr float Near = 6, Rows = 12, Words = 16, Parts = 28;  // two texts need more room than two fields
  enum Side : uint8_t {
    Above,   // a hint, near what it explains
    Below,   // the name of a field, or a heading within a part
    Itself,  // a row of a form
    Part,    // the heading of all that follows
    Line     // between two parts
  } side = Above;
};
