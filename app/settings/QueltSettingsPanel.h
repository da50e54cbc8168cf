#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::UI {

// What people set for themselves on this device: volumes, microphone, language, size, graphics and the mouse. Each
// choice counts at once, and belongs to whoever keeps it.
class QueltSettingsPanel final : public Object {
 public:
  static constexpr float Width = 640, LabelWidth = 170;
  static constexpr int Order = 30200;

  // Something that people can start from here, with its icon and the key of its words:
  // `AddTour({"WorldTour", "view_in_ar", "settings.tours.world", {&Start}})`.
  struct Offer {
    std::string name, icon, key;
    Action<> start;
  };
  static void AddTour(Offer tour);
  static void AddWindow(Offer window);  // for what needs a window of its own

  static void Open();
  static void Close();
  static void Toggle() { IsOpen() ? Close() : Open(); }
  static bool IsOpen();
  static Creator::CreatorModal* Modal();  // while it is open

  void RefreshMicrophones();

 private:
  void Refill();
  void Fill();
  void AddVolumes(Node& body);
  void AddMicrophone(Node& body);
  void AddGeneral(Node& body);
  void AddGraphics(Node& body);
  void AddMouse(Node& body);
  void AddComfort(Node& body);
  void SelectMicrophone(int index);
  void ResetAudio();

  Own<Creator::CreatorModal> modal_;
  Ref<DropDown> microphone_;
  std::vector<std::string> names_;  // of the microphones, in the order of that list
};

}  // namespace Quelt::UI
