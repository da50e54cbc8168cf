#pragma once
#include <functional>

#include "app/interface/kit/QueltUIFactory.h"
#include "app/making/editing/EditChip.h"
#include "base/Only.h"

namespace Quelt::Editing {

// The bar of tools while somebody edits a space. Features add chips to it, for this room and all that follow:
//
//   EditBar::Add({.name = "MoreModels", .group = EditBar::Group::Toolbox, .icon = "add_box", .key = "edit.models",
//                 .press = {&Toolbox::Toggle}, .lit = &Toolbox::IsOpen});
class EditBar final : public Component {
 public:
  enum class Group : uint8_t { View, Tools, Frame, Things, Toolbox, Saving, Exit };  // a line stands between two
  struct Face {
    std::string icon, key;
  };
  struct Item {
    std::string name;
    Group group = Group::Toolbox;
    std::string icon, key;  // `key` names its words; those under the key with ".hint" say what it does
    Action<> press;
    std::function<bool()> shown, lit, usable;  // asked four times a second; without them yes, no and yes
    std::function<int()> count;                // in a badge, while it is above 0
    std::function<Face()> face;                // for a chip whose icon and words change
    EditChip::Look look = EditChip::Look::Plain;
  };
  static inline Only<EditBar> Instance;
  static void Add(Item item);  // one of the same name takes the place of the first
  static void Refresh();       // at once, when what an item answers has changed
  static Box* Find(std::string_view name);

  // What stands above the bar or beside it goes by these, in units of a canvas of 1920 x 1080.
  static float Top();   // how far up it reaches
  static bool Small();  // there is room for one panel at the right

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
  Form Fitting() const;
  float WidthOf(const Form& form) const;
  void Shape();  // its chips, as large as the window has room for
  void AddChip(const Item& item);
  void Look();

  Ref<Box> plate_, mode_;
  std::optional<Form> form_;
  float width_ = 0;  // of the window
  double nextLook_ = 0;
};

}  // namespace Quelt::Editing
