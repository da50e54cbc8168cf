/*
 * Builds the fields of condition and action steps and writes what is picked in them back into the
 * dialogue. Each dropdown goes with a list in the same order, and the picked position is looked up
 * there. Changes pass through ChangeCondition or ChangeActionAt to ChangeNode and so reach the
 * step selected at that moment; only the percent slider holds on to its own step. Kinds and
 * dialogues that bring other fields are part of the inspector's shape, so Follow rebuilds for
 * them, while other callbacks call Build themselves where the panel would show something that
 * isn't stored.
 */
#include "app/activity/dialogues/studio/DialogueInspector.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/motions/MotionPicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

// The fields of conditions and actions.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LogicLabels = 90;

using Names = std::vector<std::string>;

// Kinds that can't be chosen yet say so.
Names KindNames(std::string_view key, const DialogueWording::Words& kinds, bool (*ready)(std::string_view)) {
  // The result has one name for each kind, in the same order. Kinds that aren't ready keep their
  // place, since the callers use the picked position as an index into the kinds.
  Names names;
  for (const std::string_view kind : kinds) {
    names.push_back(QueltLoc::Get(std::string(key) + std::string(kind)));
    if (!ready(kind)) names.back() += "  " + QueltLoc::Get("dialogues.soon");
  }
  return names;
}

// Collects what the ends of a dialogue are called, each once and in the order of the steps. Ends
// with "won", "", "lost" and "won" give won and lost.
Names OutcomesOf(const DialogueDef& dialogue) {
  Names outcomes;
  for (const DialogueNode& node : dialogue.nodes) {
    if (node.type == DialogueNode::End && !node.outcome.empty() &&
        std::ranges::find(outcomes, node.outcome) == outcomes.end())
      outcomes.push_back(node.outcome);
  }
  return outcomes;
}

}  // namespace

// Shared by conditions and actions, which differ only in where the two values are stored; that is
// what setName and setValue decide.
void DialogueInspector::VariableFields(Node& page, const std::string& name, const std::string& value,
                                       const Action<const std::string&>& setName,
                                       const Action<const std::string&>& setValue) {
  const auto field = [&](const char* key, const char* tip, const std::string& now,
                         const Action<const std::string&>& set) {
    // The placeholder's key is made from the label's: "dialogues.variable.name.placeholder".
    // Blanks around the typed text are cut before set gets it, so the callers needn't do that.
    CreatorUI::Field(CreatorUI::LabelledRow(page, key, LogicLabels, tip), std::string(key) + ".placeholder", now,
                     Action<const std::string&>([set](const std::string& typed) { set(Text::Trim(typed)); }));
  };
  field("dialogues.variable.name", "dialogues.variable.name.tip", name, setName);
  field("dialogues.variable.value", "", value, setValue);
}

// ---- a condition

void DialogueInspector::ChangeCondition(const Change& change) {
  // A step can be without a condition until something is picked. It is made here, at the first
  // change, and not when the fields are merely shown.
  ChangeNode([&](DialogueNode& node) {
    if (!node.condition) node.condition.emplace();
    change(*node.condition);
  });
}

// The condition takes the values that the fields of the new kind show first.
void DialogueInspector::Become(DialogueCondition& condition, std::string_view kind) const {
  // Only the kind is always overwritten. The values below are filled in where they are still
  // empty, so going to another kind and back keeps what was chosen before.
  condition.kind = kind;
  const DialogueDef& dialogue = studio_->dialogue();
  if (kind == DialogueCondition::Outcome && condition.outcome.empty()) {
    // Without any named outcome it stays empty, which the outcome dropdown shows as any outcome.
    if (const Names outcomes = OutcomesOf(dialogue); !outcomes.empty()) condition.outcome = outcomes[0];
  }
  const auto choice = std::ranges::find(dialogue.nodes, DialogueNode::Choice, &DialogueNode::type);
  // From here on it is about replies only: the method ends for any other kind, if a choice is
  // already set, or if the dialogue has no choice to offer.
  if (kind != DialogueCondition::Reply || !condition.choice.empty() || choice == dialogue.nodes.end()) return;
  condition.choice = choice->id;
  // The reply has to belong to the choice set just before. If the first choice is n2 with replies
  // A and B, the condition becomes n2 and A.
  if (!choice->replies.empty()) condition.reply = choice->replies[0].id;
}

void DialogueInspector::Condition(Node& page, const DialogueNode& node) {
  // A copy, with default values if the step has no condition yet. Showing the fields therefore
  // changes nothing in the dialogue.
  const DialogueCondition condition = node.condition.value_or(DialogueCondition());
  CreatorUI::Dropdown(
      CreatorUI::LabelledRow(page, "dialogues.condition.kind", LogicLabels),
      KindNames("dialogues.condition.", DialogueWording::ConditionKinds, &DialogueWording::ConditionReady),
      CreatorLists::PlaceIn(DialogueWording::ConditionKinds, condition.kind),
      {this, [this](int picked) {
         const std::string_view kind = DialogueWording::ConditionKinds[static_cast<size_t>(picked)];
         // Become is given the condition inside the change, so the kind and its first values are
         // stored together.
         if (DialogueWording::ConditionReady(kind))
           return ChangeCondition([&](DialogueCondition& open) { Become(open, kind); });
         UI::QueltToasts::ShowKey("dialogues.condition.soon");
         // Nothing was stored, so the shape is the same and Follow wouldn't rebuild. Build makes
         // the dropdown show the stored kind again instead of the one just picked.
         Build();
       }});
  if (condition.kind == DialogueCondition::Variable) {
    // Makes the callback for one text member of the condition. The member is passed as a pointer
    // to member, so name and value can share this code.
    const auto set = [this](std::string DialogueCondition::* field) {
      return Action<const std::string&>(this, [this, field](const std::string& typed) {
        ChangeCondition([&](DialogueCondition& open) { open.*field = typed; });
      });
    };
    VariableFields(page, condition.variable, condition.value, set(&DialogueCondition::variable),
                   set(&DialogueCondition::value));
    Names names;
    // Same order as Operators, which the picked position indexes below.
    for (const std::string_view op : DialogueWording::Operators)
      names.push_back(QueltLoc::Get(DialogueWording::OperatorKey(op)));
    CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "dialogues.condition.op", LogicLabels), names,
                        CreatorLists::PlaceIn(DialogueWording::Operators, condition.op),
                        {this, [this](int picked) {
                           ChangeCondition([&](DialogueCondition& open) {
                             open.op = DialogueWording::Operators[static_cast<size_t>(picked)];
                           });
                         }});
  } else if (condition.kind == DialogueCondition::Outcome) {
    OutcomeFields(page, condition);
  } else if (condition.kind == DialogueCondition::Reply) {
    ReplyFields(page, condition);
  } else if (condition.kind == DialogueCondition::Random) {
    const auto say = [](float value) {
      return QueltLoc::Get("dialogues.condition.percentValue", {Numbers::RoundToInt(value)});
    };
    CreatorUI::SliderRow(page, "dialogues.condition.percent", 0, 100, condition.percent, say,
                         {this,
                          [this, step = node.id](float value) {
                            // A slider reports many values during one pull. They go through Type,
                            // under a key made of the step and "%", and not through
                            // ChangeCondition like the dropdowns. The step's id is captured, so a
                            // late value can't land in a step selected meanwhile.
                            studio_->Type(step + "%", [&](DialogueDef& dialogue) {
                              DialogueNode* open = dialogue.Node(step);
                              if (open && open->condition) open->condition->percent = Numbers::Round(value);
                            });
                          }},
                         LogicLabels);
  }
  HintApart(page, "dialogues.condition.hint");
}

// How another dialogue, or this one, ended the last time.
void DialogueInspector::OutcomeFields(Node& page, const DialogueCondition& condition) {
  // Passed on as a function, not as a finished list, so it holds a copy of the open dialogue's id
  // instead of a reference. The open dialogue is offered as the first entry with the empty id and
  // is therefore skipped in the loop; otherwise it would be there twice.
  const auto dialogues = [open = studio_->dialogue().id] {
    std::vector<CreatorLists::Option> all{{"", QueltLoc::Get("dialogues.condition.thisDialogue")}};
    for (const DialogueDef& one : DialogueLibrary::Here()) {
      if (one.id != open) all.push_back({one.id, one.Name()});
    }
    return all;
  };
  CreatorLists::Dropdown(CreatorUI::LabelledRow(page, "dialogues.condition.dialogue", LogicLabels), dialogues,
                         condition.dialogue, {this, [this](const std::string& picked) {
                                                ChangeCondition([&](DialogueCondition& open) {
                                                  open.dialogue = picked;
                                                  // The old outcome belonged to the dialogue chosen
                                                  // before, so it is replaced along with it. A
                                                  // dialogue that ends with won or lost gives "won",
                                                  // and one without named outcomes gives the empty
                                                  // outcome.
                                                  const auto other = DialogueLibrary::Library().FindHere(open.dialogue);
                                                  const Names outcomes =
                                                      OutcomesOf(other ? *other : studio_->dialogue());
                                                  open.outcome = outcomes.empty() ? "" : outcomes[0];
                                                });
                                              }});
  // If no other dialogue is found under that id, the outcomes of the open one are offered, just as
  // in the callback above.
  const auto other = DialogueLibrary::Library().FindHere(condition.dialogue);
  Names outcomes = OutcomesOf(other ? *other : studio_->dialogue());
  Box& row = CreatorUI::LabelledRow(page, "dialogues.condition.endedWith", LogicLabels);
  // With nothing to choose from, a sentence takes the place of the dropdown.
  if (outcomes.empty()) {
    CreatorUI::Label(row, "dialogues.condition.noOutcomes", TextRole::BodySmall, ColorRole::TextSecondary)
        .SetWrap(true);
    return;
  }
  // Shifts the real outcomes by one, and the callback gets this longer list. Won and lost become
  // any, won, lost: picking 2 stores "lost", picking 0 stores an empty outcome and not the
  // translated words.
  outcomes.insert(outcomes.begin(), QueltLoc::Get("dialogues.condition.anyOutcome"));
  CreatorUI::Dropdown(row, outcomes,
                      condition.outcome.empty() ? 0 : CreatorLists::PlaceIn(outcomes, condition.outcome, -1),
                      {this, [this, outcomes](int picked) {
                         ChangeCondition([&](DialogueCondition& open) {
                           open.outcome = picked == 0 ? "" : outcomes[static_cast<size_t>(picked)];
                         });
                       }});
}

// Fields for a condition about a reply that was picked earlier.
void DialogueInspector::ReplyFields(Node& page, const DialogueCondition& condition) {
  // names and ids are filled together, so a picked position means the same choice in both.
  Names names, ids;
  const DialogueNode* shown = nullptr;
  for (const DialogueNode& node : studio_->dialogue().nodes) {
    if (node.type != DialogueNode::Choice) continue;
    names.push_back(DialogueWording::NameOfChoice(studio_->language(), node));
    ids.push_back(node.id);
    // Ends up as the choice the condition names, or else as the first one. With n2, n5 and n7 and
    // a condition on n5, it is n2 first, then n5, and n7 doesn't replace it. It stays null only if
    // the dialogue has no choice at all.
    if (!shown || node.id == condition.choice) shown = &node;
  }
  if (!shown) {
    CreatorUI::Hint(page, "dialogues.condition.noChoices");
    return;
  }
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "dialogues.condition.choice", LogicLabels), names,
                      CreatorLists::PlaceIn(ids, condition.choice, -1),
                      {this, [this, ids](int picked) {
                         const std::string choice = ids[static_cast<size_t>(picked)];
                         const DialogueNode* node = studio_->dialogue().Node(choice);
                         // Reply ids count only within their choice, so another choice needs a
                         // reply of its own. Its first one is taken, or none if it has no replies.
                         const std::string first = node && !node->replies.empty() ? node->replies[0].id : "";
                         ChangeCondition([&](DialogueCondition& open) {
                           open.choice = choice;
                           open.reply = first;
                         });
                       }});
  Names replies, replyIds;
  for (const DialogueReply& reply : shown->replies) {
    replies.push_back(reply.id + "  " + DialogueWording::In(studio_->language(), reply.text));
    replyIds.push_back(reply.id);
  }
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "dialogues.condition.reply", LogicLabels), replies,
                      CreatorLists::PlaceIn(replyIds, condition.reply, -1),
                      {this, [this, replyIds, choice = shown->id](int picked) {
                         ChangeCondition([&](DialogueCondition& open) {
                           // The choice is stored along with the reply, because the replies listed
                           // may be those of the first choice while the condition itself names
                           // none or one that is gone.
                           open.choice = choice;
                           open.reply = replyIds[static_cast<size_t>(picked)];
                         });
                       }});
}

// ---- actions

std::string DialogueInspector::FirstCharacter() const {
  // Goes by the order of the speakers, so moving them can make another one the first. Empty if no
  // speaker is a character.
  const std::vector<DialogueSpeaker>& speakers = studio_->dialogue().speakers;
  const auto first = std::ranges::find(speakers, DialogueSpeaker::Character, &DialogueSpeaker::kind);
  return first == speakers.end() ? "" : first->id;
}

// Actions have no id here, only their position. One that no longer exists is passed over, but a
// position that now holds another action can't be noticed, so the cards must be rebuilt when
// positions shift.
void DialogueInspector::ChangeActionAt(size_t at, const ChangeAction& change) {
  ChangeNode([&](DialogueNode& node) {
    if (at < node.actions.size()) change(node.actions[at]);
  });
}

void DialogueInspector::Actions(Node& page, const DialogueNode& node) {
  // The position goes along because the card's callbacks find their action by it.
  for (size_t i = 0; i < node.actions.size(); ++i) ActionCard(page, node.actions[i], i);
  CreatorUI::Button(page, "dialogues.action.add", ButtonVariant::Secondary, "add",
                    {this,
                     [this] {
                       ChangeNode([](DialogueNode& open) {
                         // A new action starts as an event with a name already filled in: in step
                         // n4 it is "event_n4".
                         open.actions.push_back({.kind = DialogueAction::Event, .name = "event_" + open.id});
                       });
                     }},
                    ControlSize::Small);
  HintApart(page, "dialogues.action.hint");
}

void DialogueInspector::ActionCard(Node& page, const DialogueAction& action, size_t at) {
  Box& card = CreatorUI::Card(page, "Action", ColorRole::SurfaceSunken, 12, 12, 8);
  Box& top = CreatorUI::Row(card, "Top", 8, 38);
  CreatorUI::Dropdown(top, KindNames("dialogues.action.", DialogueWording::ActionKinds, &DialogueWording::ActionReady),
                      CreatorLists::PlaceIn(DialogueWording::ActionKinds, action.kind),
                      {this, [this, at](int picked) {
                         const std::string_view kind = DialogueWording::ActionKinds[static_cast<size_t>(picked)];
                         if (DialogueWording::ActionReady(kind))
                           return ChangeActionAt(at, [&](DialogueAction& open) {
                             open.kind = kind;
                             // An animation needs someone to perform it, so the first character is
                             // entered. A speaker chosen earlier stays.
                             if (kind == DialogueAction::Animation && open.speaker.empty())
                               open.speaker = FirstCharacter();
                           });
                         UI::QueltToasts::ShowKey("dialogues.action.soon");
                         // As with conditions, the dropdown has to go back to the kind that is
                         // stored.
                         Build();
                       }});
  CreatorUI::IconButton(top, "Remove", "delete", "dialogues.action.remove.tip",
                        {this,
                         [this, at] {
                           ChangeNode([&](DialogueNode& open) {
                             if (at < open.actions.size())
                               open.actions.erase(open.actions.begin() + static_cast<int>(at));
                           });
                           // The cards below still hold their old positions. With three actions,
                           // removing 0 moves the second from 1 to 0, and without new cards its
                           // fields would change the third.
                           Build();
                         }},
                        ControlSize::Small, ButtonVariant::Ghost);
  // Makes the callback for one text member of this action, like its counterpart for conditions,
  // but it holds the position too.
  const auto set = [this, at](std::string DialogueAction::* field) {
    return Action<const std::string&>(this, [this, at, field](const std::string& typed) {
      ChangeActionAt(at, [&](DialogueAction& open) { open.*field = typed; });
    });
  };
  if (action.kind == DialogueAction::Variable) {
    DialogueFields::Choice(CreatorUI::LabelledRow(card, "dialogues.action.variable.op", LogicLabels),
                           "dialogues.action.variable.", {DialogueAction::Set, DialogueAction::Add}, action.op,
                           set(&DialogueAction::op));
    VariableFields(card, action.variable, action.value, set(&DialogueAction::variable), set(&DialogueAction::value));
  } else if (action.kind == DialogueAction::Animation) {
    Names names, ids;
    for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) {
      // Only characters can be picked for an animation; ids keeps the same gaps as names, so the
      // positions still agree.
      if (speaker.kind != DialogueSpeaker::Character) continue;
      names.push_back(speaker.Name());
      ids.push_back(speaker.id);
    }
    // Leaves before the motion is offered, since nobody could perform it.
    if (ids.empty()) {
      CreatorUI::Hint(card, "dialogues.action.animation.noSpeaker");
      return;
    }
    CreatorUI::Dropdown(CreatorUI::LabelledRow(card, "dialogues.line.speaker", LogicLabels), names,
                        CreatorLists::PlaceIn(ids, action.speaker, -1),
                        {this, [this, at, ids](int picked) {
                           ChangeActionAt(
                               at, [&](DialogueAction& open) { open.speaker = ids[static_cast<size_t>(picked)]; });
                         }});
    MotionPicker::Field(CreatorUI::LabelledRow(card, "dialogues.action.animation.which", LogicLabels),
                        {.category = "gestures", .chosen = action.anim, .pick = set(&DialogueAction::anim)});
  } else if (action.kind == DialogueAction::Event) {
    Box& row = CreatorUI::LabelledRow(card, "dialogues.action.event.name", LogicLabels, "dialogues.action.event.tip");
    CreatorUI::Field(row, "dialogues.action.event.placeholder", action.name,
                     {this, [this, at](const std::string& typed) {
                        // Slug may store something else than what was typed. An event's name isn't
                        // part of the shape, so Follow wouldn't notice, and Build is called to
                        // show the stored name.
                        ChangeActionAt(at, [&](DialogueAction& open) { open.name = DialogueWording::Slug(typed); });
                        Build();
                      }});
  }
}

}  // namespace Quelt::Creator
