#pragma once
#include <functional>

#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// The way from a step to the next one that people notice: a line, a choice or the end. On the way conditions are tested
// and actions done, all within the call.
//
//   DialogueWalk walk{.test = ..., .act = ..., .offered = ...};
//   DialogueStop stop = walk.Enter(*dialogue, dialogue->start);
//   if (stop.kind == DialogueStop::Line) Say(*stop.line);
//   stop = walk.Leave(*dialogue, *stop.node);                  // or with the id of the reply that was picked
//
// What a stop points to is part of the dialogue.
struct DialogueStop {
  enum Kind : uint8_t { Line, Choice, End } kind = End;
  const DialogueNode* node = nullptr;  // none: the way led nowhere
  const DialogueLine* line = nullptr;  // what is said: the step itself, or one of its variants
  int variant = -1;
  std::vector<const DialogueReply*> replies;  // that are offered
  std::string outcome, tone;
};

struct DialogueWalk {
  std::function<bool(const DialogueCondition&)> test;
  std::function<void(const DialogueAction&)> act;
  std::function<int(const std::string& choice)> offered;  // how often that choice came before in this run

  DialogueStop Enter(const DialogueDef& dialogue, std::string node) const;
  DialogueStop Leave(const DialogueDef& dialogue, const DialogueNode& from, std::string_view reply = {}) const {
    return Enter(dialogue, dialogue.Next(from.id, reply));
  }
  // A way that takes more steps without a word goes in circles.
  static constexpr int LongestSilence = 100;

 private:
  std::vector<const DialogueReply*> Offer(const DialogueNode& choice) const;
};

}  // namespace Quelt::Creator
