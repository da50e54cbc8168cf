#pragma once
#include <memory>
#include <vector>

#include "base/Math.h"

// A picture for the cursor, its lines from the top, four bytes a pixel.
struct CursorPicture {
  int width = 0, height = 0, hotX = 0, hotY = 0;
  std::vector<uint8_t> rgba;
};

struct CursorLook {
  bool locked = false, visible = true;
  std::shared_ptr<const CursorPicture> picture;  // none: the system's arrow
  bool operator==(const CursorLook&) const = default;
};

// The system's cursor. Locked, it is gone and the mouse only moves; unlocked, it is back where it was.
namespace Cursor {

bool Locked();
bool Visible();
void SetLocked(bool locked);
void SetVisible(bool visible);
void SetPicture(std::shared_ptr<const CursorPicture> picture);

}  // namespace Cursor
