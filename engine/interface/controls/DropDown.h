#pragma once
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// One of several options, chosen from a list that opens over everything. The list is a copy of a hidden template,
// whose first toggle is copied for each option. Whoever opens it with the keys goes through it with the arrows.
class DropDown : public Control, public ClickHandler, public SubmitHandler, public KeysHandler {
 public:
  struct Option {
    std::string text;
    Own<Sprite> sprite;
  };
  Event<int> changed;
  Ref<Label> caption;  // shows the chosen option
  Ref<Image> captionImage;
  Ref<Node> pattern;    // the template: with a scroll view, a toggle in its content, and a label in that
  Ref<Label> itemText;  // within the template; its first label, if none is given
  Ref<Image> itemImage;

  const std::vector<Option>& options() const { return options_; }
  void SetOptions(std::vector<Option> options);  // keeps the value, if there still is such an option
  void SetOptions(const std::vector<std::string>& texts);
  void Add(Option option);
  int value() const { return value_; }  // -1 while there are no options
  void SetValue(int value);
  void SetQuietly(int value);             // without raising the event
  void ShowNone(std::string_view words);  // no option is chosen, so that each can be; says why

  // The open list is named "Dropdown List", what lies under it to catch clicks "Blocker".
  bool isOpen() const { return bool(*list_); }
  void Open();
  void Close();

  void OnEnable() override;
  void OnDisable() override;
  void OnPointerClick(PointerEvent& event) override;
  void OnSubmit() override { Open(); }
  void OnKeys(bool& taken) override;

 private:
  void ShowCaption();
  void Fill(Node& list);
  void PlaceList(Node& list);
  void Choose(int value);
  std::vector<Option> options_;
  int value_ = -1;
  Live<Ref<Node>> list_, blocker_;
};
