#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

// Every part of the interface on a few pages, to be looked at and tried: `./run --gallery`. What changes how all of
// it looks and behaves can be changed there while it runs.
class Gallery final : public Component {
 public:
  static constexpr std::string_view SceneName = "Gallery";
  static void BuildScene(Scene& scene);

  struct Page {
    std::string_view name, icon;  // its texts are "gallery.<name>" and "gallery.<name>.lead"
    void (*build)(Node& sheet);
  };
  static std::span<const Page> Pages();
  void Open(std::string_view page);

  void OnStart() override;
  void OnFrame() override;

 private:
  void BuildRail();
  void BuildSettings(Node& bar);
  void Rebuild() { Open(Pages()[open_].name); }
  void ChooseLanguage(int index);
  void ChooseSize(int index);
  void ChooseDevice(int index);
  void ReduceMotion(bool reduced);

  size_t open_ = 0;
  std::vector<Ref<QueltButton>> tabs_;
  Ref<ScrollView> sheet_;
};

}  // namespace Quelt::UI
