#pragma once
#include <functional>

#include "app/interface/questions/QueltPopup.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

// Asks in the popup whether a download may begin, in place of the older windows that did: they are kept out of sight
// while they are shown, and the answer presses their own button.
class QueltDownloadPrompt final : public Component {
 public:
  static constexpr std::string_view PanelName = "AdditionalPermission";
  // Describes the next download: its size in bytes, 0 for unknown, and what it is.
  static void Announce(int64_t bytes, std::string_view subject = {});
  static inline PerRun<Event<int64_t&>> planned;  // asks for the size of all that is to come: who downloads adds his
  // A window, or something that holds one. Windows of that name are also found as their scenes come.
  static void Watch(Node* root);
  // The start screen's own window, whose refusal closes the program.
  static void WatchStart(Node& window, Button* accept, Label* message);
  static void Install();
  // May so much be downloaded? Either may be unknown and empty. Whether refusing closes the program is said too.
  static Task<Answer> Ask(const std::string& size, const std::string& about, bool declineCloses = false);

  void OnLateFrame() override;

 private:
  static QueltDownloadPrompt* Catch(Node& window);
  static void Search(Scene& scene, SceneMode mode = SceneMode::Added);
  void FindButtons();
  void Conceal(bool concealed);
  Task<> AskInItsPlace();
  std::string Size() const;

  Ref<Node> window_;
  Ref<Button> accept_, decline_;
  Ref<Label> message_;
  bool handled_ = false, declineCloses_ = false;
};

}  // namespace Quelt::UI
