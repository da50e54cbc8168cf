#pragma once
#include "app/files/downloads/QueltObjectKinds.h"
#include "app/making/inspector/PropertyTab.h"

class Light;

namespace Quelt::Creator {

// How a thing looks, sounds and shines: the rows that suit its kind.
class LookTab final : public PropertyTab {
 public:
  std::string_view Id() const override { return "look"; }
  std::string_view TitleKey() const override { return "object.tab.look"; }
  int Place() const override { return 20; }
  bool Applies(const RuntimeMadeObject& object) const override;
  std::string Said(const RuntimeMadeObject& object) const override;  // which rows it has

  // A text was just placed here: its words are written next.
  static void AwaitWords(RuntimeMadeObject& placed);

 private:
  void AddRows() override;
  // A value that goes out as a call to a component of the thing. `told` turns it into what the call takes.
  template <class Told, class T>
  Value<T> Tell(std::string call, std::function<T(const Thing&)> read, std::function<Told(T)> told);
  // ---- kinds
  void AddModel();
  void AddPicture();
  void AddMedia(UI::QueltObjectKinds::Kind kind);
  void AddTransport();
  void AddLamp();
  void AddWords();
  void AddDocument();
  void AddGrowing();
  void AddMode();
  void AddTag();
  void AddSky();
};

}  // namespace Quelt::Creator
