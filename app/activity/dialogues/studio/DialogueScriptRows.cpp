/*
 * Flattens the graph of a dialogue into the rows of a script, depth first. ScriptRow::Of walks
 * from the start step, then from the steps this did not reach, with one Walk for both, so that its
 * set of printed steps holds for the whole script. Branch follows a chain in a loop and calls
 * itself through Replies and Answers where the chain forks.
 */
#include "app/activity/dialogues/studio/DialogueScriptRows.h"

#include <unordered_set>

#include "app/activity/dialogues/studio/DialogueIndex.h"

namespace Quelt::Creator {

namespace {

class Walk {
 public:
  std::vector<ScriptRow> rows;

  explicit Walk(const DialogueDef& dialogue) : index_(dialogue) {}
  bool Printed(const std::string& step) const { return printed_.contains(step); }

  // From an exit on: the step behind it, and all that follows.
  void Branch(std::string id, int depth, std::string from, std::string port) {
    while (true) {
      if (id.empty()) return Add({.kind = ScriptRow::Open, .place = {from}, .port = port, .depth = depth});
      // The exit goes into the port because several exits may lead to one step: reply "r1" of "a"
      // leading to "b" gets the key "a|r1>b", which no other exit shares.
      if (Printed(id)) return Add({.kind = ScriptRow::Goto, .place = {id}, .port = from + "|" + port, .depth = depth});
      const DialogueNode* node = index_.Node(id);
      if (!node) return;
      // Marked before the walk goes on, so a chain that loops back ends in a Goto row instead of
      // running forever.
      printed_.insert(id);
      if (node->type == DialogueNode::End) return Add({.kind = ScriptRow::End, .place = {id}, .depth = depth});
      if (node->type == DialogueNode::Line)
        Add({.kind = ScriptRow::Line, .place = {id}, .depth = depth});
      else
        Add({.kind = ScriptRow::Step, .place = {id}, .depth = depth});
      if (node->type == DialogueNode::Question) return;
      if (node->type == DialogueNode::Choice) return Replies(*node, depth);
      if (node->type == DialogueNode::Condition) return Answers(*node, depth);
      if (node->type == DialogueNode::Random) {
        for (size_t i = 0; i < node->variants.size(); ++i)
          Add({.kind = ScriptRow::Line, .place = {id, "", static_cast<int>(i)}, .depth = depth + 1});
      }
      // Must be set before id moves on: an Open or Goto row in the next round names the step it
      // came from.
      from = id;
      port.clear();
      id = index_.Next(id);
    }
  }

 private:
  void Add(ScriptRow row) { rows.push_back(std::move(row)); }
  void Replies(const DialogueNode& choice, int depth) {
    for (const DialogueReply& reply : choice.replies) {
      Add({.kind = ScriptRow::Reply, .place = {choice.id, reply.id}, .depth = depth + 1});
      Branch(index_.Next(choice.id, reply.id), depth + 2, choice.id, reply.id);
    }
  }
  void Answers(const DialogueNode& condition, int depth) {
    for (const char* port : {DialogueNode::Yes, DialogueNode::No}) {
      Add({.kind = ScriptRow::Port, .place = {condition.id}, .port = port, .depth = depth + 1});
      Branch(index_.Next(condition.id, port), depth + 2, condition.id, port);
    }
  }

  DialogueIndex index_;
  std::unordered_set<std::string> printed_;
};

}  // namespace

std::string ScriptRow::Key() const {
  switch (kind) {
    case Line:
    case Reply: return place.Key();
    case Step: return place.step + "|step";
    case End: return place.step + "|end";
    case Port: return place.step + "|" + port;
    case Open: return place.step + "|" + port + "|open";
    case Goto: return port + ">" + place.step;
    default: return port;
  }
}

std::vector<ScriptRow> ScriptRow::Of(const DialogueDef& dialogue) {
  if (!dialogue.Node(dialogue.start)) return {};
  Walk walk(dialogue);
  walk.Branch(dialogue.start, 0, DialogueDef::StartMarker, "");
  bool headed = false;
  // Goes in stored order, so a step from the middle of an unreached chain may come first; the
  // steps before it then end in a Goto to it.
  for (const DialogueNode& node : dialogue.nodes) {
    if (walk.Printed(node.id)) continue;
    if (!std::exchange(headed, true)) walk.rows.push_back({.kind = Heading, .port = "dialogues.script.unreached"});
    walk.Branch(node.id, 0, "", "");
  }
  // A member is not moved by a plain return, so the move spares a copy of all rows.
  return std::move(walk.rows);
}

}  // namespace Quelt::Creator
