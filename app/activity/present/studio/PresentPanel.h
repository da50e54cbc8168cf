#pragma once
#include "app/making/panels/CreatorPanel.h"
#include "base/Only.h"

namespace Quelt::Creator {

// All that a space can show and tell by itself: its films, title cards, narration and music. From here one makes, opens
// and removes them.
class PresentPanel final : public CreatorPanel {
 public:
  static constexpr const char* Tool = "presentation";
  static constexpr float NewFilm = 10;  // seconds
  static bool IsShown() { return instance_ && instance_->IsOpen(); }
  static Task<> AddCutscene();

  void OnCreate() override { instance_ = this; }
  void OnFrame() override;

 protected:
  void Build(Node& card) override;

 private:
  static inline Only<PresentPanel> instance_;
  struct Row {
    std::string name, icon, words, side;
    Action<> press;
  };
  std::string Signature() const;
  void Rebuild();
  void AddFilms();
  void AddCards();
  void AddLines();
  void AddTracks();
  void AddSection(const char* name, const char* add, size_t count, Action<> make);
  Node& ShowRow(const Row& row);
  void Listen(const std::string& track, bool plays);
  void RemoveTrack(const std::string& track);

  Ref<Box> pieces_;
  Ref<Node> scroll_;
  Live<std::string> shown_;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
