#pragma once
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// One labelled text field: its value, its error, and the colour of its edge for how it stands.
class QueltField final : public Component {
 public:
  Ref<TextField> input;
  Ref<Image> outline;
  Ref<Label> errorLabel, label;
  bool clearErrorOnEdit = true;

  bool HasError() const { return hasError_; }
  std::string Value() const { return input ? input->text() : ""; }
  void SetValue(std::string_view value);
  void ShowError(std::string_view message);
  void ShowErrorKey(std::string_view key);
  void ClearError();
  // For a form that knows only what people type into. Without words, the edge alone says that something is wrong.
  static void Refuse(const TextField& input, std::string_view why = {});
  void Focus();
  // In lists, where each row is a card already, the words stand there as on paper.
  void ShowEdgeOnlyInUse();
  void Repaint(bool focused);
  void Repaint() { Repaint(input && input->typing()); }

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void HearSelect(const std::string&) { Repaint(true); }
  void HearDeselect(const std::string&) { Repaint(); }
  void HearEdit(const std::string&);
  void SetErrorText(std::string_view message);
  void StandBelowRow();
  bool hasError_ = false, isPlain_ = false;
};

// Repairs for any text field, whoever built it.
class QueltFieldCare {
 public:
  static void Ready(TextField* field);  // a selection that can be seen, and a caret
  static bool HasCaret(const TextField* field);
  static void RefuseTab(TextField* field);  // Tab moves on instead of being typed
};

// Lets a finger that starts on a control scroll the list around it.
class QueltFieldDragPass final : public Component,
                                 public DragReadyHandler,
                                 public DragBeginHandler,
                                 public DragHandler,
                                 public DragEndHandler {
 public:
  static void On(Component* control);
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;

 private:
  ScrollView* List();
  Ref<ScrollView> list_;
  bool passing_ = false;
};

// Colours an edge while the user types in the field.
class QueltFieldFocus final : public Component {
 public:
  Ref<TextField> field;
  Ref<Graphic> edge;
  void OnLateFrame() override;

 private:
  void Hear(const std::string&) { Wake(); }
};

}  // namespace Quelt::UI
