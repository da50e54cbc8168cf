#pragma once
#include "base/Cancel.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class ClipPlayer;

// Starts, stops, pauses and resumes the animations of a thing by name: the clips that came with its model. Where a
// model is made of parts that move apart, it has a clip "00_Rest": there "Door_Open" and "Door_Close" take turns, and
// "Fan_Loop" goes on beside them.
class AnimationDispatcher {
 public:
  static constexpr std::string_view Rest = "00_Rest";
  static bool HasAny(const Node& thing);
  static std::vector<std::string> Names(const Node& thing);
  // Said `ago` seconds before: it shows what it would show by now. False when nothing can take it.
  static bool Apply(const Node& thing, std::string_view action, const std::string& name, double ago = 0);
  // For everybody in the room, and those who come later. False when the thing has none that are kept so.
  static bool AskRoom(const Node& thing, std::string_view action, const std::string& name);
  static bool IsStart(std::string_view action);
  static std::string_view PartOf(std::string_view clip [[clang::lifetimebound]]);  // "Door" of "Door_Open"
  static void Start(ClipPlayer& player, const std::string& clip, double at);
  static Task<> AwaitCompletion(Ref<Node> thing, std::string name, Cancel cancel);  // a minute at most
};
