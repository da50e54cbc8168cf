#pragma once
#include <memory>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/input/Cursor.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

// On a desktop the mouse pointer says what a click would do: a hand over what reacts, a caret over text fields.
class QueltCursor final : public Component {
 public:
  enum class Shape : int32_t { Unknown, Arrow, Hand, Text, Target, Hidden };
  static void Boot();
  static inline PerRun<AnyOf<Vector2>> OverClickableInRoom;
  static inline PerRun<AnyOf<Vector2>> OverWantedThing;  // one picks a thing of the room, and this is one

  Shape current() const { return current_; }
  static Shape Wanted();
  static Shape OfInterface(Node* under, Vector2 mouse);  // over a part of an interface
  // Drawn at 32 or 48 pixels, for screens with small ones.
  static std::shared_ptr<const CursorPicture> Draw(Shape shape, int size);

  void OnCreate() override;
  void OnLateFrame() override { Set(Wanted()); }
  void OnDestroy() override;

 private:
  void Set(Shape shape);
  std::shared_ptr<const CursorPicture> hand_, text_, target_;
  Shape current_ = Shape::Unknown;
};

// Says for a part of an interface what the mouse pointer is over it, in place of what controls show.
class CursorShape {
 public:
  virtual QueltCursor::Shape Over(Vector2 mouse) = 0;

 protected:
  ~CursorShape() = default;
};

}  // namespace Quelt::UI
