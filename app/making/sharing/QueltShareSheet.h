#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/sharing/ShareTarget.h"

namespace Quelt::Share {

// The dialog with the link and the code that lead others to a scene. For a space one first picks the scene.
class QueltShareSheet final : public Object {
 public:
  static constexpr float Width = 560, ScenesBoxHeight = 300, PictureHeight = 180;
  static constexpr size_t UnscrolledScenes = 4;
  static constexpr int Order = 29005;
  static void Open(const ShareTarget& target);
  static void OpenHere();
  static void Close();
  static bool IsOpen();

 private:
  Task<> LoadScenes();
  void ShowScenes();
  void AddScene(Node& list, const TPScene& scene);
  Task<> Fetch(ShareTarget target);
  void Show(const ShareTarget& target, const ShareLink& link);
  Task<> AddDetails(int scene, Ref<Node> frame);
  void SayNotListed();
  void Busy(std::string_view key);
  void Failed(std::string_view key, const Action<>& again);
  void CopyRow(Node& body, std::string_view titleKey, const std::string& text, std::string_view buttonKey, bool large);
  Own<Creator::CreatorModal> modal_;
  ShareTarget opened_;
  std::vector<TPScene> scenes_;
  int ask_ = 0;  // answers for an earlier view are dropped
};

}  // namespace Quelt::Share
