/*
 * Looks things up in a dialogue: steps, replies and speakers by id, and the way onward by step and
 * port. Links are plain strings matched exactly, so an id changed in one list has to be changed in
 * the links too. Names that the author left empty fall back to a localized text.
 */
#include "app/activity/lines/DialogueDef.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/ById.h"

namespace Quelt::Creator {

namespace {

// Counts up from one more than the size until an id is free. With n1, n2 and n4 it tries n4, finds
// it taken and returns n5.
template <class List>
std::string NewId(const List& list, std::string_view beginning) {
  for (size_t number = list.size() + 1;; ++number) {
    std::string id = std::string(beginning) + std::to_string(number);
    if (!ById(list, id)) return id;
  }
}

}  // namespace

std::string DialogueSpeaker::Name() const {
  std::string text = name.Get();
  return text.empty() ? UI::QueltLoc::Get("dialogues.speaker." + kind) : text;
}

const DialogueReply* DialogueNode::Reply(std::string_view reply) const { return ById(replies, reply); }
DialogueReply* DialogueNode::Reply(std::string_view reply) { return ById(replies, reply); }

std::vector<std::string> DialogueNode::Exits() const {
  if (type == End || type == Question) return {};
  if (type == Condition) return {Yes, No};
  // The port with an empty name is the one that Next takes by default.
  if (type != Choice) return {""};
  std::vector<std::string> ports;
  for (const DialogueReply& reply : replies) ports.push_back(reply.id);
  return ports;
}

std::string DialogueDef::Name() const {
  std::string text = title.Get();
  return text.empty() ? UI::QueltLoc::Get("dialogues.untitled") : text;
}

const DialogueNode* DialogueDef::Node(std::string_view node) const { return ById(nodes, node); }
DialogueNode* DialogueDef::Node(std::string_view node) { return ById(nodes, node); }
const DialogueSpeaker* DialogueDef::Speaker(std::string_view speaker) const { return ById(speakers, speaker); }
DialogueSpeaker* DialogueDef::Speaker(std::string_view speaker) { return ById(speakers, speaker); }
std::string DialogueDef::NewNodeId() const { return NewId(nodes, "n"); }

std::string DialogueDef::Next(std::string_view node, std::string_view port) const {
  // If several links leave by the same port, the first in the list wins.
  const auto link =
      std::ranges::find_if(links, [&](const DialogueLink& one) { return one.from == node && one.port == port; });
  return link == links.end() ? "" : link->to;
}

std::string DialogueDef::Language(std::string_view wanted) const {
  return std::ranges::find(languages, wanted) == languages.end() ? mainLanguage : std::string(wanted);
}

}  // namespace Quelt::Creator
