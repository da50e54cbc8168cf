#pragma once
#include "app/interface/widgets/PlateTail.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::UI {

// Shows above somebody's head what they have just written, for a few seconds and in the place of their name plate. Of
// several at once the three nearest are seen.
class QueltChatBubble final : public Component {
 public:
  static constexpr float MaxWidth = 231, MinWidth = 53, Pad = 8.5f, NameSize = 13, TextSize = 16, LineGap = 2,
                         TailSize = 9;  // in units of the name plate
  static constexpr size_t MaxCharacters = 160, MostSeen = 3;
  static constexpr float FadeIn = 0.18f, FadeOut = 0.45f;  // seconds

  static void Say(const RoomPlayer& sender, std::string_view senderName, std::string_view message);
  static bool IsInSight(std::string_view senderName, std::string_view message);  // large enough, and uncovered
  static float Lasts(std::string_view message);
  static std::string Clean(std::string_view message);

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  static QueltChatBubble& On(Node& board, Node& plate);
  void Show(std::string_view name, std::string_view message, bool own);
  bool Near() const;
  bool InSight(const Node& body) const;
  float Growth() const;
  Ref<Node> plate_;
  Ref<Image> body_;
  Ref<PlateTail> tail_;
  Ref<Label> who_, said_;
  Ref<Group> fade_;
  double shownAt_ = 0, until_ = 0;
};

}  // namespace Quelt::UI
