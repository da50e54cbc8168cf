/*
 * Turns the place of words in a dialogue into a text key and back, and finds those words anew in
 * the dialogue at each call. Text and Voice ask Line first and turn to the reply only where it
 * finds nothing.
 */
#include "app/activity/dialogues/studio/DialoguePlace.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

std::string DialoguePlace::Key() const {
  // A reply goes before a variant: with both set, the variant is left out.
  if (!reply.empty()) return step + "/" + reply;
  return variant < 0 ? step : step + "#" + std::to_string(variant);
}

DialoguePlace DialoguePlace::Parse(std::string_view key) {
  const size_t slash = key.find('/'), hash = key.find('#');
  if (slash != std::string_view::npos) return {std::string(key.substr(0, slash)), std::string(key.substr(slash + 1))};
  if (hash == std::string_view::npos) return {std::string(key)};
  // A number that can't be read gives -1, which means the step's own line.
  return {std::string(key.substr(0, hash)), "", Numbers::ParseInt(key.substr(hash + 1)).value_or(-1)};
}

// A line may have become one of several.
std::vector<VoicePlaces::Line> DialoguePlace::Near(DialogueDef& dialogue) const {
  std::vector<VoicePlaces::Line> lines;
  DialogueNode* node = dialogue.Node(step);
  if (!node) return lines;
  // The size before each push numbers the variants from 0. The step's own line comes last.
  for (DialogueLine& one : node->variants)
    lines.push_back({DialoguePlace{step, "", static_cast<int>(lines.size())}.Key(), &one.mark});
  lines.push_back({step, &node->mark});
  return lines;
}

DialogueLine* DialoguePlace::Line(DialogueDef& dialogue) const {
  DialogueNode* node = reply.empty() ? dialogue.Node(step) : nullptr;
  // A step is itself a line, so without a variant the node is the answer, or null if it is gone.
  if (!node || variant < 0) return node;
  const auto at = static_cast<size_t>(variant);
  return at < node->variants.size() ? &node->variants[at] : nullptr;
}

LocText* DialoguePlace::Text(DialogueDef& dialogue) const {
  if (DialogueLine* line = Line(dialogue)) return &line->text;
  DialogueNode* node = dialogue.Node(step);
  DialogueReply* found = node ? node->Reply(reply) : nullptr;
  return found ? &found->text : nullptr;
}

IVoiced* DialoguePlace::Voice(DialogueDef& dialogue) const {
  if (DialogueLine* line = Line(dialogue)) return line;
  DialogueNode* node = dialogue.Node(step);
  return node ? node->Reply(reply) : nullptr;
}

}  // namespace Quelt::Creator
