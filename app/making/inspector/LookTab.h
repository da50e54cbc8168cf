#pragma once
#include "app/files/downloads/QueltObjectKinds.h"
#include "app/making/inspector/PropertyTab.h"

class DropDown;
class Light;

namespace Quelt::Creator {

// How a thing looks, sounds and shines: the rows that suit its kind. Each shows what is, also when others change it.
class LookTab final : public PropertyTab {
 public:
  std::string_view Id() const override { return "look"; }
  std::string_view TitleKey() const override { return "object.tab.look"; }
  int Place() const override { return 20; }
  bool Applies(const RuntimeMadeObject& object) const override;
  std::string Said(const RuntimeMadeObject& object) const override;  // which rows it has

 private:
  void AddRows() override;
  using Keys = CreatorUI::Keys;
  template <class T>
  struct Value {  // where a control has it from, and what it does with another one
    std::function<T()> read;
    std::function<void(T value, bool paced)> write;
  };
  // ---- rows
  Node& Slide(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value);
  Node& Turn(std::string_view key, Value<bool> value);
  Node& Choose(std::string_view key, const Keys& options, Value<int> value);
  Node& Paint(std::string_view key, Value<Color> value);
  void Write(std::string_view key, Value<std::string> value);
  // ---- values
  template <class T>
  Value<T> Of(T Props::* field);
  Value<int> OneOf(std::string Props::* field, std::vector<std::string> values);
  template <class Told, class T>
  Value<T> Tell(std::string call, std::function<T()> read, std::function<Told(T)> told);
  // ---- kinds
  void AddModel();
  void AddPicture();
  void AddMedia(UI::QueltObjectKinds::Kind kind);
  void AddTransport();
  void AddLamp();
  void AddWords();
  void AddDocument();
  void AddGrowing();
};

}  // namespace Quelt::Creator
