#include "app/activity/dialogues/studio/DialoguePlace.h"

#include "base/Numbers.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

std::string DialoguePlace::Key() const {
  if (!reply.empty()) return step + "/" + reply;
  return variant < 0 ? step : step + "#" + std::to_string(variant);
}

DialoguePlace DialoguePlace::Parse(std::string_view key) {
  const size_t slash = key.find('/'), hash = key.find('#');
  if (slash != std::string_view::npos) return {std::string(key.substr(0, slash)), std::string(key.substr(slash + 1))};
  if (hash == std::string_view::npos) return {std::string(key)};
  return {std::string(key.substr(0, hash)), "", Numbers::ParseInt(key.substr(hash + 1)).value_or(-1)};
}

std::string DialoguePlace::Held(DialogueDef& dialogue) const {
  static PerRun<int> marks;
  DialogueNode* node = dialogue.Node(step);
  const DialogueLine* line = Line(dialogue);
  if (!line) return Key();
  // All of the step: so one that is missing later was removed, while one without any marks is as it was before.
  if (!node->mark) node->mark = ++*marks;
  for (DialogueLine& one : node->variants) {
    if (!one.mark) one.mark = ++*marks;
  }
  return Key() + "@" + std::to_string(line->mark);
}

std::string DialoguePlace::Now(const DialogueDef& dialogue, const std::string& held) {
  const size_t at = held.rfind('@');
  if (at == std::string::npos) return held;
  const DialoguePlace before = Parse(held.substr(0, at));
  const int mark = Numbers::ParseInt(held.substr(at + 1)).value_or(0);
  const DialogueNode* node = dialogue.Node(before.step);
  if (!node) return "";
  const auto line = std::ranges::find(node->variants, mark, &DialogueLine::mark);
  if (line != node->variants.end())
    return DialoguePlace{before.step, "", static_cast<int>(line - node->variants.begin())}.Key();
  return node->mark == mark || !node->mark ? before.Key() : "";
}

DialogueLine* DialoguePlace::Line(DialogueDef& dialogue) const {
  DialogueNode* node = reply.empty() ? dialogue.Node(step) : nullptr;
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
