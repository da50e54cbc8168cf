/*
 * Builds a DialogueDef step by step. Each chained call appends a node through Add, together with
 * the links that lead out of it, and Done hands over a copy. Links name nodes by id, so a step may
 * lead to one that is added later or earlier.
 */
#pragma once
#include "app/activity/dialogues/QueltDialogues.h"

// Dialogues for tests, of lines by a voice without a body:
//
//   Talk("d1").Line("hi", "Hello", "ask").Choice("ask", {{"yes", "Yes", "end"}, {"no", "No", "hi"}}).End("end", "done")
class Talk {
 public:
  explicit Talk(std::string id) {
    def.id = std::move(id);
    def.version = 1;
    def.title.Set("en", "Talk " + def.id);
    def.speakers = {{.id = "voice", .kind = Quelt::Creator::DialogueSpeaker::Narrator}};
  }
  struct Reply {
    std::string id, words, next;
    float points = 0;
    std::string when = Quelt::Creator::DialogueReply::Always;
  };
  Talk& Line(const std::string& id, std::string_view words, const std::string& next = "") {
    Add(id, Quelt::Creator::DialogueNode::Line, next).text.Set("en", words);
    return *this;
  }
  // Each reply has a link of its own, known by the reply's id: {"yes", "Yes", "end"} in "ask"
  // becomes the link {ask, yes, end}. A reply without a next gets no link.
  Talk& Choice(const std::string& id, const std::vector<Reply>& replies) {
    Add(id, Quelt::Creator::DialogueNode::Choice);
    for (const Reply& reply : replies) {
      Quelt::Creator::DialogueReply made;
      made.id = reply.id;
      made.text.Set("en", reply.words);
      made.points = reply.points;
      made.when = reply.when;
      def.nodes.back().replies.push_back(std::move(made));
      if (!reply.next.empty()) def.links.push_back({id, reply.id, reply.next});
    }
    return *this;
  }
  Talk& Set(const std::string& id, const std::string& variable, const std::string& op, const std::string& value,
            const std::string& next) {
    Add(id, Quelt::Creator::DialogueNode::Action, next)
        .actions.push_back({.variable = variable, .op = op, .value = value});
    return *this;
  }
  Talk& If(const std::string& id, Quelt::Creator::DialogueCondition condition, const std::string& yes,
           const std::string& no) {
    // The node itself gets no plain link. Its two ways out are told apart by "yes" and "no" in the
    // place where a choice has the reply's id.
    Add(id, Quelt::Creator::DialogueNode::Condition).condition = std::move(condition);
    def.links.push_back({id, "yes", yes});
    def.links.push_back({id, "no", no});
    return *this;
  }
  Talk& End(const std::string& id, const std::string& outcome) {
    Add(id, Quelt::Creator::DialogueNode::End).outcome = outcome;
    return *this;
  }
  std::shared_ptr<const Quelt::Creator::DialogueDef> Done() const {
    // A copy, so the Talk can be changed further without touching a dialogue that is already in
    // use.
    return std::make_shared<const Quelt::Creator::DialogueDef>(def);
  }

  Quelt::Creator::DialogueDef def;

 private:
  // The first node added becomes the start, whatever its type. Line("hi", "Hello", "ask") links
  // {hi, "", ask}; the empty middle means that no reply is needed. The result refers to the newest
  // node, so callers fill it in at once, before another is added.
  Quelt::Creator::DialogueNode& Add(const std::string& id, const char* type, const std::string& next = "") {
    if (def.nodes.empty()) def.start = id;
    if (!next.empty()) def.links.push_back({id, "", next});
    Quelt::Creator::DialogueNode node;
    node.id = id;
    node.type = type;
    node.speaker = "voice";
    def.nodes.push_back(std::move(node));
    return def.nodes.back();
  }
};
