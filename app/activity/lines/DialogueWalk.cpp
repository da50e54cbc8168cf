/*
 * Follows a dialogue from a step until there is a line, a choice or an end to show. Conditions
 * choose a port through `test`, actions run through `act`, and DialogueDef::Next gives the step
 * after. No position is kept here, so the caller holds on to the stop and gives its step to Leave.
 */
#include "app/activity/lines/DialogueWalk.h"

#include "base/Log.h"
#include "base/Random.h"

namespace Quelt::Creator {

std::vector<const DialogueReply*> DialogueWalk::Offer(const DialogueNode& choice) const {
  // `offered` may be empty, and then no choice counts as seen before. `test` and `act` are called
  // unchecked, and an empty std::function throws.
  const bool again = offered && offered(choice.id) > 0;
  std::vector<const DialogueReply*> replies;
  for (const DialogueReply& reply : choice.replies) {
    if (reply.when == DialogueReply::FirstTime && again) continue;
    // A reply that asks for a condition but has none is offered.
    if (reply.when == DialogueReply::OnCondition && reply.whenCondition && !test(*reply.whenCondition)) continue;
    replies.push_back(&reply);
  }
  return replies;
}

DialogueStop DialogueWalk::Enter(const DialogueDef& dialogue, std::string id) const {
  // With a limit of 100, a circle is left after 101 steps, and its actions have run on each round.
  for (int silent = 0; silent <= LongestSilence; ++silent) {
    const DialogueNode* node = dialogue.Node(id);
    if (!node) return {};
    std::string port;
    if (node->type == DialogueNode::Line) {
      return {.kind = DialogueStop::Line, .node = node, .line = node};
    } else if (node->type == DialogueNode::Random && !node->variants.empty()) {
      const int variant = Random::Shared().Below(static_cast<int>(node->variants.size()));
      return {.kind = DialogueStop::Line,
              .node = node,
              .line = &node->variants[static_cast<size_t>(variant)],
              .variant = variant};
    } else if (node->type == DialogueNode::Choice) {
      std::vector<const DialogueReply*> replies = Offer(*node);
      if (replies.empty()) return {};
      return {.kind = DialogueStop::Choice, .node = node, .replies = std::move(replies)};
    } else if (node->type == DialogueNode::End) {
      return {.node = node, .outcome = node->outcome, .tone = node->tone};
    } else if (node->type == DialogueNode::Condition) {
      port = node->condition && test(*node->condition) ? DialogueNode::Yes : DialogueNode::No;
    } else if (node->type == DialogueNode::Action) {
      for (const DialogueAction& action : node->actions) act(action);
    } else if (node->type == DialogueNode::Question) {
      port = DialogueNode::Right;
    } else if (node->type != DialogueNode::Random) {
      // A random step without variants doesn't get here; it goes on silently by its unnamed port.
      return {};  // of a newer program
    }
    id = dialogue.Next(id, port);
  }
  Log::Warning("[Dialogues] " + dialogue.id + " loops without saying anything; stopped.");
  return {};
}

}  // namespace Quelt::Creator
