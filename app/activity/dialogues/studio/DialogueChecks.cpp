#include "app/activity/dialogues/studio/DialogueChecks.h"

#include <unordered_set>

#include "app/activity/dialogues/studio/DialogueIndex.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/guidance/ExampleWords.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

template <class Table>
bool Has(const Table& byLanguage, const std::string& language) {
  return byLanguage.find(language) != byLanguage.end();
}

int MissingIn(const DialogueNode& node, const std::string& language) {
  int missing = node.type == DialogueNode::Line && !Has(node.text.ByLanguage, language);
  for (const DialogueReply& reply : node.replies) missing += !Has(reply.text.ByLanguage, language);
  for (const DialogueLine& variant : node.variants) missing += !Has(variant.text.ByLanguage, language);
  return missing;
}

// In any language.
bool LacksWords(const DialogueNode& node) {
  const auto empty = [](const auto& said) { return said.text.IsEmpty(); };
  return (node.type == DialogueNode::Line && node.text.IsEmpty()) || std::ranges::any_of(node.replies, empty) ||
         std::ranges::any_of(node.variants, empty);
}

bool LacksVoice(const DialogueNode& node, const std::string& language) {
  return node.type == DialogueNode::Line && !Has(node.sound, language);
}

std::string Say(std::string_view key, size_t count, const std::string& language = {}) {
  return UI::QueltLoc::Plural(key, static_cast<int>(count), {static_cast<int64_t>(count), Text::Upper(language)});
}

}  // namespace

std::vector<std::string> DialogueCheck::Dangling(const DialogueDef& dialogue) {
  const DialogueIndex index(dialogue);
  std::vector<std::string> dangling;
  for (const DialogueNode& node : dialogue.nodes) {
    const std::vector<std::string> exits = node.Exits();
    if (std::ranges::any_of(exits, [&](const std::string& port) { return index.Next(node.id, port).empty(); }))
      dangling.push_back(node.id);
  }
  return dangling;
}

int DialogueCheck::Missing(const DialogueDef& dialogue, const std::string& language) {
  int missing = 0;
  for (const DialogueNode& node : dialogue.nodes) missing += MissingIn(node, language);
  return missing;
}

std::vector<std::string> DialogueCheck::Unreached(const DialogueDef& dialogue) {
  std::unordered_multimap<std::string_view, std::string_view> links;
  for (const DialogueLink& link : dialogue.links) links.emplace(link.from, link.to);
  std::unordered_set<std::string_view> seen;
  std::vector<std::string_view> open;
  if (!dialogue.start.empty()) open.push_back(dialogue.start);
  while (!open.empty()) {
    const std::string_view step = open.back();
    open.pop_back();
    if (!seen.insert(step).second) continue;
    const auto [from, to] = links.equal_range(step);
    for (auto link = from; link != to; ++link) open.push_back(link->second);
  }
  std::vector<std::string> unreached;
  for (const DialogueNode& node : dialogue.nodes) {
    if (!seen.contains(node.id)) unreached.push_back(node.id);
  }
  return unreached;
}

std::vector<DialogueCheck> DialogueCheck::Of(const DialogueDef& dialogue) {
  std::vector<DialogueCheck> checks;
  const std::vector<std::string> dangling = Dangling(dialogue);
  if (dangling.empty())
    checks.push_back({.passed = true, .words = UI::QueltLoc::Get("dialogues.check.ends")});
  else
    checks.push_back(
        {.words = Say("dialogues.check.open", dangling.size()), .step = dangling[0], .count = dangling.size()});
  for (const std::string& language : dialogue.languages) {
    if (const int missing = Missing(dialogue, language)) {
      const auto first =
          std::ranges::find_if(dialogue.nodes, [&](const DialogueNode& node) { return MissingIn(node, language) > 0; });
      checks.push_back({.words = Say("dialogues.check.words", static_cast<size_t>(missing), language),
                        .step = first->id,
                        .language = language,
                        .isOptional = std::ranges::none_of(dialogue.nodes, &LacksWords),
                        .count = static_cast<size_t>(missing)});
    }
    const auto isOld = [&](const DialogueNode& node) {
      return ExampleWords::LeftBehind(Record::ToTree(node)).contains(language);
    };
    if (const auto old = std::ranges::count_if(dialogue.nodes, isOld)) {
      checks.push_back({.words = Say("dialogues.check.old", static_cast<size_t>(old), language),
                        .step = std::ranges::find_if(dialogue.nodes, isOld)->id,
                        .language = language,
                        .isOptional = true});
    }
    const auto lacks = [&](const DialogueNode& node) { return LacksVoice(node, language); };
    if (const auto silent = std::ranges::count_if(dialogue.nodes, lacks)) {
      checks.push_back({.words = Say("dialogues.check.voices", static_cast<size_t>(silent), language),
                        .step = std::ranges::find_if(dialogue.nodes, lacks)->id,
                        .language = language,
                        .isOptional = true});
    }
  }
  const std::vector<std::string> unreached = Unreached(dialogue);
  if (!unreached.empty())
    checks.push_back(
        {.words = Say("dialogues.check.unused", unreached.size()), .step = unreached[0], .count = unreached.size()});
  return checks;
}

}  // namespace Quelt::Creator
