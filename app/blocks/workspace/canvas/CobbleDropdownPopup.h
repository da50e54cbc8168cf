#pragma once
#include <span>

#include "engine/interface/canvas/Events.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// The one list from which fields of the block editor pick: under the field, or above it where there is no room. Long
// lists can be searched.
class CobbleDropdownPopup final : public Component {
 public:
  static constexpr size_t DefaultSearchThreshold = 7;
  // The hint stands below the options, for a list that has nothing to pick yet.
  static void Open(Box& field, std::vector<std::string> options, int selected, const Color& accent, const Object* owner,
                   Action<int> onPick, std::string_view hint = {}, size_t searchThreshold = DefaultSearchThreshold);
  static void Close();  // nothing is picked
  static bool IsOpenFor(const Object* owner);

  void OnFrame() override;

 private:
  friend class DropdownRow;
  struct Row {
    Ref<Node> node;
    Ref<Image> plate;
    Ref<Label> label;
  };
  void Build(Box& field, std::string_view hint, bool searches);
  void AddRow(Node& list, size_t index);
  void PutNear(Box& field, bool searches);
  void Pick(int index);
  void Highlight(int index);
  void Filter(const std::string& typed);
  void Step(int direction);

  std::vector<std::string> options_;
  std::vector<Row> rows_;
  int selected_ = -1, highlighted_ = -1;
  Color accent_;
  Live<Action<int>> onPick_;
  const Object* owner_ = nullptr;  // only compared
  Ref<Box> panel_;
  Ref<ScrollView> list_;
  Ref<TextField> search_;
  Ref<Label> hint_;
};

class DropdownRow final : public Component, public EnterHandler, public ClickHandler {
 public:
  Ref<CobbleDropdownPopup> popup;
  int index = 0;
  void OnPointerEnter(PointerEvent&) override { popup->Highlight(index); }
  void OnPointerClick(PointerEvent&) override { popup->Pick(index); }
};
