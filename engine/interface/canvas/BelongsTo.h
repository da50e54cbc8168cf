#pragma once
#include "engine/scene/Component.h"

// On an item of a column that belongs to the one above or below it, as the name of a field does: it stands near that
// one, and well apart from the other. Columns whose items are all near one another keep their spacing. It is set while
// the column is filled.
struct BelongsTo final : Component {
  static constexpr float Near = 4, Apart = 16;
  enum Side : uint8_t { Above, Below } side = Above;
};
