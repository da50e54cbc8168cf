#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "app/making/editing/marks/EditChip.h"
#include "app/room/RoomTool.h"
#include "base/Only.h"

namespace Quelt::Editing {

// The bar of tools while somebody edits a space, `RoomTool::Group::View` to `Exit`. A line stands between two groups.
// `label` names the words of a tool; those under the key with ".hint" say what it does.
class EditBar final : public Component {
 public:
  static inline Only<EditBar> Instance;
  static void Refresh();  // at once, when what a tool answers has changed
  static Box* Find(std::string_view name);

  // The bar's size, for whatever stands above or beside it, in units of a canvas of 1920 x 1080.
  static float Top();   // how far up it reaches
  static bool Small();  // there is room for one panel at the right

  // Tools for things show while one is chosen. Where there is no room for the words of all, some others only do while
  // none is.
  static bool ForThings();
  static bool ForSpace();

  // While a thing is chosen, the bar has the tools that one needs most, and a way to the others. On phones the panel of
  // the thing leaves no room for all: the others take their place.
  static bool HasPages() { return Instance && Instance->pages_; }
  static bool ShowsRare() { return HasPages() && Instance->rare_; }
  static void TurnPage();

  static EditBar& Build(Node& screen);
  void Show(bool shown);
  void OnCreate() override { Instance = this; }
  void OnLateFrame() override;

 private:
  struct Form {
    float bottom, height;
    Vector2 chip;
    float icon, between, margin;
    bool words;
    bool operator==(const Form&) const = default;
  };
  Form Fitting();
  std::optional<Form> WithWords() const;
  float WidthOf(const Form& form) const;
  bool Holds(const RoomTool& tool) const;  // it is shown, on this page
  void Shape();                            // its chips, as large as the window has room for
  void AddChip(const KeptTool& tool);
  float FindRoom();
  bool IsPointedAt() const;
  void KeepMoreInPlace();
  void Look();

  Ref<Box> plate_, mode_;
  std::optional<Form> form_;
  bool folds_ = false, pages_ = false, rare_ = false;
  bool forThings_ = false;  // something is chosen, or was when the pointer came here
  int version_ = 0;         // of the tools that have chips
  float width_ = 0;         // of the window
  float room_ = 0;          // for the bar
  float beside_ = 0;        // how much of the right a panel takes
  double nextLook_ = 0;
};

}  // namespace Quelt::Editing
