/*
 * Turns the parts of a dialogue into short texts for its author, and names the kinds, moods and
 * operators that can be chosen. The functions keep no state: they read the dialogue, the library
 * and the translations. Gaps in the data become a question mark or a phrase of their own, so
 * unfinished steps can be described too. Summary and NameOfChoice take words through In, which
 * falls back to another language.
 */
#include "app/activity/dialogues/studio/DialogueWording.h"

#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/motions/QueltAnimations.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr size_t LongestSlug = 40;

// Keeps a visible gap in a sentence whose value hasn't been chosen yet.
std::string OrUnknown(const std::string& text) { return text.empty() ? "?" : text; }

bool IsAmong(const DialogueWording::Words& all, std::string_view one) {
  return std::ranges::find(all, one) != all.end();
}

}  // namespace

const DialogueWording::Words DialogueWording::Moods{DialogueLine::Neutral, DialogueLine::Happy, DialogueLine::Annoyed,
                                                    DialogueLine::Thinking, DialogueLine::Surprised};
const DialogueWording::Words DialogueWording::Tones{DialogueNode::Success, DialogueNode::Failure,
                                                    DialogueNode::Neutral};
// Holds more kinds than ConditionReady accepts: score, quiz and item are listed but not ready.
// ActionKinds and ActionReady differ in the same way, so a new kind may need an entry in both.
const DialogueWording::Words DialogueWording::ConditionKinds{"variable", "outcome", "reply", "random",
                                                             "score",    "quiz",    "item"};
const DialogueWording::Words DialogueWording::Operators{"=", "!=", ">", "<", ">=", "<="};
const DialogueWording::Words DialogueWording::ActionKinds{"variable", "animation", "event", "points",
                                                          "note",     "item",      "quiz"};

bool DialogueWording::ConditionReady(std::string_view kind) {
  return IsAmong({"variable", "outcome", "reply", "random"}, kind);
}
bool DialogueWording::ActionReady(std::string_view kind) { return IsAmong({"variable", "animation", "event"}, kind); }

// Translation keys use letters instead of signs, so ">=" gives "dialogues.op.ge". Anything unknown
// is read as "=".
std::string DialogueWording::OperatorKey(std::string_view op) {
  const char* key = op == "!="   ? "ne"
                    : op == ">"  ? "gt"
                    : op == "<"  ? "lt"
                    : op == ">=" ? "ge"
                    : op == "<=" ? "le"
                                 : "eq";
  return std::string("dialogues.op.") + key;
}

std::string DialogueWording::In(const std::string& language, const LocText& text) {
  // Words borrowed from another language stand in brackets, so they aren't taken for a
  // translation. A text with only "Hello" in English shows as "(Hello)" in French.
  if (std::string own = text.In(language); !own.empty()) return own;
  const std::string other = text.Get();
  return other.empty() ? QueltLoc::Get("dialogues.noWords") : "(" + other + ")";
}

std::string DialogueWording::NameOfChoice(const std::string& language, const DialogueNode& choice) {
  // A choice n4 whose first reply is "Yes" becomes "n4 · Yes"; without replies the part after the
  // dot is empty.
  return choice.id + " · " + (choice.replies.empty() ? "" : In(language, choice.replies[0].text));
}

std::string DialogueWording::Describe(const DialogueDef& dialogue, const std::optional<DialogueCondition>& condition) {
  // Must come first, as everything below reads the condition. A variable condition without a name
  // counts as not set.
  if (!condition || (condition->kind == DialogueCondition::Variable && condition->variable.empty()))
    return QueltLoc::Get("dialogues.condition.unset");
  const std::string key = "dialogues.condition.says." + condition->kind;
  if (condition->kind == DialogueCondition::Variable)
    return QueltLoc::Get(key, {condition->variable, QueltLoc::Get(OperatorKey(condition->op)), condition->value});
  if (condition->kind == DialogueCondition::Outcome) {
    // An empty dialogue id means the dialogue at hand; another one is looked up by name in the
    // library.
    const std::string name =
        condition->dialogue.empty() ? dialogue.Name() : DialogueLibrary::Library().NameOf(condition->dialogue);
    // Without a certain outcome, the condition reads as any outcome of that dialogue.
    return condition->outcome.empty() ? QueltLoc::Get("dialogues.condition.says.anyOutcome", {name})
                                      : QueltLoc::Get(key, {name, condition->outcome});
  }
  if (condition->kind == DialogueCondition::Reply)
    return QueltLoc::Get(key, {OrUnknown(condition->reply), OrUnknown(condition->choice)});
  if (condition->kind == DialogueCondition::Random)
    return QueltLoc::Get(key, {Numbers::RoundToInt(condition->percent)});
  // Kinds without a sentence of their own show just their name, so a score condition uses
  // "dialogues.condition.score".
  return QueltLoc::Get("dialogues.condition." + condition->kind);
}

std::string DialogueWording::Describe(const DialogueDef& dialogue, const DialogueAction& action) {
  if (action.kind == DialogueAction::Variable) {
    // Every operation other than adding is described as setting the variable.
    const char* key = action.op == DialogueAction::Add ? "dialogues.action.says.add" : "dialogues.action.says.set";
    return QueltLoc::Get(key, {OrUnknown(action.variable), action.value});
  }
  if (action.kind == DialogueAction::Animation) {
    // The speaker may have been deleted since the action was written, so a missing one is shown as
    // a question mark.
    const DialogueSpeaker* speaker = dialogue.Speaker(action.speaker);
    return QueltLoc::Get("dialogues.action.says.animation",
                         {speaker ? speaker->Name() : "?", OrUnknown(QueltAnimations::NameOf(action.anim))});
  }
  if (action.kind == DialogueAction::Event)
    return QueltLoc::Get("dialogues.action.says.event", {OrUnknown(action.name)});
  return QueltLoc::Get("dialogues.action." + action.kind);
}

std::string DialogueWording::Describe(const DialogueDef& dialogue, const std::vector<DialogueAction>& actions) {
  // An empty list gets words of its own, since joining nothing would show an empty text.
  if (actions.empty()) return QueltLoc::Get("dialogues.action.none");
  std::vector<std::string> all;
  for (const DialogueAction& action : actions) all.push_back(Describe(dialogue, action));
  return Text::Join(all, " · ");
}

std::string DialogueWording::Summary(const std::string& language, const DialogueDef& dialogue,
                                     const DialogueNode& node) {
  // Only lines and ends show their content; the other types are summed up by the name of their
  // kind. A line whose speaker isn't found shows its words alone.
  if (node.type == DialogueNode::Line) {
    const DialogueSpeaker* speaker = dialogue.Speaker(node.speaker);
    const std::string said = In(language, node.text);
    return speaker ? QueltLoc::Get("common.labelValue", {speaker->Name(), said}) : said;
  }
  if (node.type != DialogueNode::End) return DialogueKinds::Name(node.type);
  return DialogueKinds::Name(node.type) + " · " +
         (node.outcome.empty() ? QueltLoc::Get("dialogues.end.noOutcome") : node.outcome);
}

// Makes a name from free words: spaces and hyphens become underscores, letters are lowered and
// other signs dropped. " Won the-Game!" gives "won_the_game". Trimming comes first, or outer
// spaces would turn into underscores too. Repeated underscores stay, and words made only of signs
// give an empty result.
std::string DialogueWording::Slug(std::string_view words) {
  std::string slug;
  for (char32_t character : Text::Characters(Text::Trim(words))) {
    if (character == U' ' || character == U'-') character = U'_';
    if (character == U'_' || Text::IsLetter(character) || Text::IsDigit(character))
      Text::Add(slug, Text::Lower(character));
  }
  return Text::Cut(slug, LongestSlug);
}

}  // namespace Quelt::Creator
