#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltFingerSize.h"

namespace Quelt::Creator {

// The viewfinder of the camera and the scanner: the player stands still, looks around, and presses. One of them is open
// at a time. It stands on its canvas.
class KitFinder : public Component {
 public:
  static constexpr int CanvasOrder = 28998;
  static constexpr double Calm = 0.4;  // seconds after the opening in which no press counts: it was meant for a button
  static bool AnyOpen() { return open_->Get() != nullptr; }
  static void CloseAny();
  // A script has opened this tool, for what happens now: after a film it doesn't come back.
  static void OnlyForNow(std::string_view tool);

  void Begin();
  void Close();
  void OnFrame() override;
  void OnDisable() override;

 protected:
  virtual std::string_view Tool() const = 0;
  virtual void Opened() {}
  virtual void Watch() = 0;  // in each frame
  virtual void Press() = 0;  // space, a click, a finger's button or the trigger
  virtual void Escape() { Close(); }
  virtual bool Listens() const { return true; }  // to presses

  template <class T>
  static T& Make(const char* name) {
    ::Canvas& canvas = CreatorUI::Canvas(name, CanvasOrder);
    canvas.node().SetActive(false);
    UI::QueltFingerSize::On(canvas);
    return canvas.node().Add<T>();
  }
  void AddWayOut(std::string_view tip);  // "Close", where every closer look has its way out
  static Label& Plate(Node& parent);     // as wide as its words
  static void Border(Node& box, Color colour, float width);
  // Says how one uses it here: on phones the words of "….touch", in a headset "….headset", and "….free" where the mouse
  // points and doesn't turn the view.
  void SayKeys(Label& label, std::string_view key);

 private:
  void SayKeys();
  bool Pressed() const;
  void MakeRoom(bool film);
  static inline PerRun<Ref<KitFinder>> open_;
  double openedAt_ = 0;
  void ShowSticks(bool shown);
  bool aside_ = false, comesBack_ = true;  // while everybody watches a film, and after it
  bool hidSticks_ = false;
  Ref<Label> keysLine_;
  std::string keys_;
};

}  // namespace Quelt::Creator
