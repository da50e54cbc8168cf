#pragma once
#include <array>

#include "app/classroom/boards/WhiteboardWriter.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/physics/WorldPointer.h"

class QueltInteractable;

namespace Quelt::Whiteboard {

class BeforeBoard;
class WhiteboardToolbar;

// Drawing with a mouse or a finger. Near a board one is offered to draw; from then on the pointer is a pen, until one
// leaves with E, Escape or the toolbar, or walks away.
class WhiteboardDesk final : public Component {
 public:
  static constexpr float Reach = 3.2f, LeaveAt = 5.5f, AimAngle = 32, ChestHeight = 1.1f;
  struct NamedInk {
    const char* name;
    Ink ink;
  };
  static constexpr std::array<NamedInk, 6> Inks{{{"black", {30, 30, 30, 255}},
                                                 {"blue", {25, 90, 215, 255}},
                                                 {"red", {214, 40, 40, 255}},
                                                 {"green", {24, 140, 64, 255}},
                                                 {"orange", {242, 146, 0, 255}},
                                                 {"purple", {140, 40, 170, 255}}}};
  static constexpr std::array<float, 3> Widths{0.0035f, 0.007f, 0.014f};  // shares of the board's shorter side

  static inline Only<WhiteboardDesk> Instance;
  static inline PerRun<AnyOf<>> HandsBusy;  // with a ball, for example, which would cover the board
  static QueltWhiteboard* Drawing() { return Instance ? Instance->active_.Get() : nullptr; }
  static bool HasPointer();  // nothing else in the world is clicked or used meanwhile
  static void BoardsChanged();
  static void Pressed(QueltWhiteboard& board);  // its face was clicked
  static void AskClear(Ref<QueltWhiteboard> board);
  static void UndoOn(QueltWhiteboard& board);

  int ink = 0, width = 1;
  bool erasing = false;

  void Enter(QueltWhiteboard& board);
  void Exit();
  void PickInk(int index);
  void PickWidth(int index);
  void ToggleEraser();
  void Undo();
  void Clear();

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  static bool CanStart();
  static Vector3 Chest();
  static bool InReach(const QueltWhiteboard& board);
  static QueltWhiteboard* Best();
  static Task<> AskToClear(Ref<QueltWhiteboard> board);
  void Available(bool& may);
  Vector3 PromptSpot(const QueltWhiteboard& board) const;
  bool MayGoOn();
  bool ReadKeys();
  void ReadPointer();
  bool Rests() const;
  void Draw(Vector2 pixel);
  std::optional<Vector2> Aim(Vector2 pixel) const;
  bool OverInterface(Vector2 pixel) const;
  uint16_t LineWidth() const;
  void Chosen();

  WhiteboardWriter writer_;
  Ref<QueltInteractable> prompt_;
  Ref<Node> spot_;
  Ref<QueltWhiteboard> aimed_, active_;
  Ref<Node> activeRoot_;
  Ref<WhiteboardToolbar> toolbar_;
  Ref<BeforeBoard> before_;
  bool lookingAround_ = false;  // for what covers the world beside this
  bool onBoard_ = false;        // whether the press began there
  int finger_ = -1;             // the one that draws
  double quietUntil_ = 0;
};

// A click on the face of a board.
class WhiteboardClickTarget final : public Component, public PointerTarget {
 public:
  Ref<QueltWhiteboard> board;
  void OnPointer(Message message) override {
    if (message == Click && board) WhiteboardDesk::Pressed(*board);
  }
  bool Hears(Message message) const override { return message == Click; }
};

}  // namespace Quelt::Whiteboard
