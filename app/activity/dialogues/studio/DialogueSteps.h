#pragma once
#include <functional>

#include "app/activity/lines/DialogueDef.h"
#include "base/Math.h"

namespace Quelt::Creator {

// What authors do with the steps of a dialogue, on its map and in its script. A step that goes between two others takes
// the link of the first and leads on to the second.
class DialogueSteps {
 public:
  static constexpr size_t Most = 6, Fewest = 2;  // replies of a choice, lines of a random step
  static constexpr float CardWidth = 250;
  using Height = std::function<float(const std::string& step)>;  // of its card
  struct Exit {
    std::string step, port;
  };

  explicit DialogueSteps(DialogueDef& dialogue, Height height = {}) : dialogue_(dialogue), height_(std::move(height)) {}

  // ---- places on the map: x to the right, y down
  static Vector2 PlaceOf(const DialogueDef& dialogue, const std::string& step);
  void Put(const std::string& step, Vector2 place);
  Vector2 FreeSpot(Vector2 place) const;  // there or below

  // ---- links
  bool Link(const std::string& from, const std::string& port, const std::string& to);  // none: leads nowhere
  static std::optional<std::string> FirstExit(const DialogueNode& node);               // by which a new step leads on

  // ---- steps
  DialogueNode New(const std::string& type) const;
  // At a place, or to the right of `beside`, which leads to it if it led nowhere or to an end. `middle` is for the
  // first one.
  std::string Add(const std::string& type, std::optional<Vector2> place, const std::string& beside, Vector2 middle);
  // Behind an exit, or in place of a step.
  std::string Insert(const std::string& type, const Exit& after, const std::string& replaced = {},
                     const std::string& speaker = {});
  std::string Double(const std::string& step);
  void Remove(const std::string& step);    // what led to it leads nowhere
  void CloseGap(const std::string& step);  // removes it; what led to it leads to the next

  // ---- replies
  std::string AddReply(const std::string& choice);  // empty: there are as many as there may be
  bool RemoveReply(const std::string& choice, const std::string& reply);

  // The speaker of the next line: voices take turns. `above`: the speakers of the lines before, the nearest first.
  std::string NextSpeaker(const Exit& after, const std::vector<std::string>& above) const;

 private:
  std::string FirstSpeaker() const;
  void Erase(const std::string& step);
  DialogueDef& dialogue_;
  Height height_;
};

}  // namespace Quelt::Creator
