#pragma once
#include "app/network/NetView.h"
#include "base/Event.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/sound/SoundSource.h"

class RoomPlayer;

namespace QUELT::Notifications {

// Short lines on a coloured strip below the bar of a room: for the person here, for one other, or for everybody. Only
// those who may host the scene reach others.
class PlayerNotificationManager final : public Component {
 public:
  enum class Severity : int32_t { Info, Success, Warn, Error };
  static constexpr const char* Call = "RPC_Display";
  static constexpr size_t LongestMessage = 300;
  static inline Only<PlayerNotificationManager> Instance;

  size_t maxConcurrent = 5;
  float showDuration = 4, fadeInDuration = 0.18f, fadeOutDuration = 0.4f;  // seconds
  Ref<SoundSource> audioSource;
  Own<SoundClip> notificationSound;
  float notificationVolume = 0.8f;
  Color infoColor{0.18f, 0.34f, 0.62f, 0.95f}, successColor{0.2f, 0.6f, 0.31f, 0.95f},
      warnColor{0.85f, 0.62f, 0.16f, 0.95f}, errorColor{0.78f, 0.24f, 0.24f, 0.95f}, textColor{1, 1, 1, 1};
  int canvasSortOrder = 9999;
  float maxWidth = 520, topOffset = 24, stackSpacing = 6, padH = 16, padV = 10, fontSize = 16;
  Event<const std::string&, int32_t> OnNotificationDisplayed;  // the latter as it was sent

  void ShowLocal(const std::string& message, Severity severity) { Display(message, static_cast<int32_t>(severity)); }
  void SendToAll(const std::string& message, Severity severity);
  void SendToUser(const std::string& message, Severity severity, const RoomPlayer* target);
  Color GetSeverityColor(Severity severity) const;

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  struct NotificationItem {
    Ref<Node> node;
    Ref<Group> fade;
    Ref<Image> background;
    Ref<Label> text;
    double shownAt = 0;
  };
  void RPC_Display(const std::string& message, const int32_t& severity);
  void Display(const std::string& message, int32_t severity);
  NotificationItem Make();
  bool MaySend() const;

  Ref<Box> container_;
  std::vector<NotificationItem> free_, active_;  // the latter: the oldest first
};

}  // namespace QUELT::Notifications
