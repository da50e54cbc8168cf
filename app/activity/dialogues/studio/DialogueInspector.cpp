/*
 * Fills the details panel of the studio with fields for the selected step, or with checks and
 * speakers when no step is selected or the script is on view. Build hands Fill to the panel, and
 * Fill picks the method that matches the step's type. The fields don't keep the dialogue's
 * objects: their callbacks hold ids or positions, look the step up again inside the studio's Do or
 * Type, and change nothing if it is gone. Shape sums up what decides the set of fields, and Follow
 * compares it with the shape of the last fill, so that plain typing doesn't replace the field in
 * use.
 */
#include "app/activity/dialogues/studio/DialogueInspector.h"

#include <algorithm>
#include <functional>

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/clues/ClueEditor.h"
#include "app/activity/dialogues/studio/DialogueChecks.h"
#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/scoring/SkillPicker.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CalmFields.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/documents/FollowsDocuments.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LabelWidth = 90, ReplyLabel = 78;
constexpr DialogueFields::Options Offered() { return {DialogueReply::Always, DialogueReply::FirstTime}; }

// On a field of several lines.
class AsHighAsWords final : public Component, public SizeHandler {
 public:
  // The height stays in this range: a single short line still gets 44, and longer texts stop
  // growing at 120.
  static constexpr float Least = 44, Most = 120;
  void OnEnable() override {
    // The listener is tied to this component, which is how OnDisable can take away just this one
    // and leave the field's other listeners alone.
    node().Get<TextField>()->changed.Listen(Action<const std::string&>(this, [this](const std::string&) { Fit(); }));
  }
  void OnDisable() override { node().Get<TextField>()->changed.Stop(this); }
  void OnResized() override { Fit(); }

 private:
  // Measures the words at the width they really have and adds the edges. Words 50 high give 50 +
  // 22 = 72; words 10 high give 32 and are raised to 44; words 110 high give 132 and are cut to
  // 120.
  void Fit() {
    constexpr float Beside = 28, Around = 22;  // between the words and the field's edges
    const TextField& field = *node().Get<TextField>();
    const float width = node().Get<Box>()->width() - Beside;
    // A box of 28 or less, such as one that has no layout yet, leaves no width to measure the
    // words against.
    if (width <= 0) return;
    const float height = std::clamp(std::ceil(field.label()->Preferred(width).y) + Around, Least, Most);
    // A new size can lead back here through OnResized. Setting it only when it differs ends that
    // circle.
    if (height != node().Get<LayoutSize>()->height().preferred) Factory::Size(field, -1, height);
  }
};

}  // namespace

DialogueInspector::DialogueInspector(DialogueStudio& studio) : studio_(studio) {
  // This signal leads to Build without any comparison, while Rewritten goes through Follow, which
  // may leave the fields as they are.
  studio.Looked.Listen(this, &DialogueInspector::Build);
  studio.Rewritten.Listen(this, &DialogueInspector::Follow);
  // A voice may arrive after the window in which it was recorded has closed.
  studio.voices().Redraw.Listen(this, [this] {
    if (studio_ && studio_->view() == DialogueStudio::Map) Build();
  });
  FollowsDocuments::On(studio.window().details(), {this, &DialogueInspector::Build});
}

// Everything that decides which fields there are. Other changes only change what the fields show.
std::string DialogueInspector::Shape() const {
  // Two equal strings mean that the present fields can stay. Whatever makes a field appear, vanish
  // or offer other choices has to be added here, or Follow will miss it. Texts, points, outcomes
  // and variable names are left out on purpose of that rule: they only change what a field shows.
  const DialogueDef& dialogue = studio_->dialogue();
  std::string shape = studio_->view() + "|" + studio_->language() + "|" + dialogue.start;
  for (const DialogueSpeaker& speaker : dialogue.speakers)
    shape += "|" + speaker.id + speaker.kind + speaker.defaultCharacter + speaker.Name();
  const DialogueNode* node = dialogue.Node(studio_->selected());
  // The script's page has no fields of a step, so the selection doesn't count there beyond this
  // point.
  if (!node || studio_->view() == DialogueStudio::Script) return shape;
  shape += "|" + node->id + node->type + node->speaker + node->gesture + std::to_string(node->variants.size());
  // The target belongs to the shape because Answer builds one kind of field for a reply that leads
  // to a line and another for one that doesn't. Reply A leading to step n5 adds "|An5".
  for (const DialogueReply& reply : node->replies) shape += "|" + reply.id + dialogue.Next(node->id, reply.id);
  for (const DialogueAction& action : node->actions) shape += "|" + action.kind + action.anim;
  // The dialogue and the choice are in here because the lists of outcomes and replies depend on
  // them.
  if (node->condition) shape += "|" + node->condition->kind + node->condition->dialogue + node->condition->choice;
  return shape;
}

// shape_ is from the last Fill, so several changes in a row are compared with what the panel was
// built from, not with each other.
void DialogueInspector::Follow() {
  if (Shape() != shape_) Build();
}

// Replaces the content of the panel whether or not the shape has changed. Callbacks call it
// directly when a field has to show something other than what was just picked or typed.
void DialogueInspector::Build() {
  if (studio_->view().empty()) return;
  Node& page = studio_->window().details();
  // shown_ still names the step and view of the last fill here, since Fill sets it later. Only
  // when one of them differs is the keyboard let go and the page emptied beforehand; a rebuild of
  // the same step leaves both to Refill.
  if (shown_ != studio_->selected() + studio_->view()) {  // another step
    CreatorUI::LetGoOfKeyboard(page);
    CreatorUI::Clear(page);
  }
  CreatorUI::Refill(page, {this, &DialogueInspector::Fill});
}

// Build passes this to Refill. It notes shape and step first, so that Follow and the next Build
// compare with exactly what is being built here.
void DialogueInspector::Fill() {
  shape_ = Shape();
  shown_ = studio_->selected() + studio_->view();
  Studio& window = studio_->window();
  Box& page = window.details();
  CreatorUI::Clear(window.detailsFoot());
  // Not every page has checks or words to write. Both start out null, and the methods below set
  // them where they make such a box or field; ShowChecks and Write do nothing while theirs is
  // null.
  checks_ = nullptr;
  words_ = nullptr;
  if (studio_->view() == DialogueStudio::Script) {
    window.ChooseNothing();
    Overview(page);
    Speakers(page);
    if (!DeviceManager::IsMobile()) Keys(window.detailsFoot());
    return;
  }
  // Null when nothing is selected, and also when the selected step is no longer in the dialogue.
  const DialogueNode* node = studio_->dialogue().Node(studio_->selected());
  if (!node) {
    window.ChooseNothing();
    CreatorUI::Hint(page, "dialogues.inspector.none");
    Overview(page);
    Speakers(page);
    return;
  }
  const DialogueKinds::Kind& kind = DialogueKinds::Of(node->type);
  window.Choose(kind.icon, DialogueKinds::Name(node->type),
                {this, [this] {
                   // Copied before the change, so that Remove gets the step that was selected at
                   // the press, whatever the selection becomes meanwhile.
                   const std::string step = studio_->selected();
                   studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Remove(step); });
                   Build();
                 }});
  if (node->id == studio_->dialogue().start) CreatorUI::Hint(page, "dialogues.inspector.isStart");
  // The methods called here only add fields to the page. A type that none of the branches knows
  // gets the hint at the end instead of an empty panel.
  if (node->type == DialogueNode::Line)
    Line(page, *node);
  else if (node->type == DialogueNode::Choice)
    Choice(page, *node);
  else if (node->type == DialogueNode::Random)
    Random(page, *node);
  else if (node->type == DialogueNode::End)
    End(page, *node);
  else if (node->type == DialogueNode::Condition)
    Condition(page, *node);
  else if (node->type == DialogueNode::Action)
    Actions(page, *node);
  else
    CreatorUI::Hint(page, "dialogues.node.question.soon");
  if (!DeviceManager::IsMobile()) CreatorUI::Hint(window.detailsFoot(), "dialogues.inspector.tryHere");
}

// Elsewhere than at a desk, a keyboard would cover what one looks at.
void DialogueInspector::Write() {
  // Words that are already there are never disturbed: the field is entered only while it is empty.
  if (words_ && words_->text().empty() && DeviceManager::IsDesktop()) words_->StartTyping();
}

// Changes the step that is selected when this is called, not the one a field was built for. The
// step is looked up in the dialogue that Do hands over, and change isn't called if it has gone. A
// callback that must stay with its own step captures the id itself, as the clue button in Line
// does.
void DialogueInspector::ChangeNode(const std::function<void(DialogueNode&)>& change) {
  const std::string step = studio_->selected();
  studio_->Do([&](DialogueDef& dialogue) {
    if (DialogueNode* node = dialogue.Node(step)) change(*node);
  });
}

// ---- with nothing selected

void DialogueInspector::Overview(Node& page) {
  CreatorUI::Overline(page, "dialogues.inspector.checks");
  checks_ = CreatorUI::Column(page, "Checks", 4);
  ShowChecks();
}

// Redoes the list alone, without touching the rest of the page: it empties the box that Overview
// made and fills it from the dialogue as it is now.
void DialogueInspector::ShowChecks() {
  if (!checks_) return;
  CreatorUI::Clear(*checks_);
  std::vector<DialogueCheck> checks = DialogueCheck::Of(studio_->dialogue());
  // Moves what is required to the front and keeps the order within both groups. Required a,
  // optional b, required c become a, c, b, and the returned range starts at b.
  const auto optional = std::ranges::stable_partition(checks, std::logical_not(), &DialogueCheck::isOptional);
  for (const DialogueCheck& check : checks) {
    // True for the first optional check only, so the heading comes once. Without optional checks
    // the range is empty and starts behind the last check, which matches none of them.
    if (&check == optional.data()) CreatorUI::Overline(*checks_, "dialogues.inspector.optional");
    Box& row = CreatorUI::Row(*checks_, "Check", 10);
    // Passed is asked first, so a fulfilled optional check gets the tick too. An unfulfilled one
    // gets "info" in a quiet colour if optional and "error" in the warning colour if not.
    const char* icon = check.passed ? "check_circle" : check.isOptional ? "info" : "error";
    const ColorRole role = check.passed       ? ColorRole::Success
                           : check.isOptional ? ColorRole::TextSecondary
                                              : ColorRole::Warning;
    Factory::Size(CreatorUI::Icon(row, icon, 20, role), 20, 20);
    Label& words = CreatorUI::Words(row, check.words, TextRole::BodySmall,
                                    check.passed ? ColorRole::TextSecondary : ColorRole::TextPrimary);
    words.SetWrap(true);
    Factory::Size(words, 10, -1, 1);
    Factory::Size(row, -1, -1, 1).SetMinHeight(34);
    // A check that names no step has nowhere to lead, so its row gets neither arrow nor button.
    if (check.step.empty()) continue;
    Factory::Size(CreatorUI::Icon(row, "chevron_right", 20, ColorRole::TextMuted), 20, 20);
    row.node().Add<Image>([](Image& area) { area.SetColor({0, 0, 0, 0}); });
    row.node()
        .Add<::Button>([](::Button& button) { button.tinted = false; })
        .clicked.Listen({this, [this, check] {
                           // The check was captured as a copy, because the list it comes from ends
                           // with ShowChecks. The language is switched before the step is shown,
                           // and stays as it is if the check names none.
                           if (!check.language.empty()) studio_->SetLanguage(check.language);
                           studio_->ShowInMap(check.step);
                         }});
    UI::QueltTooltipTarget::Explain(&row, "dialogues.check.go.tip");
  }
}

// The first match wins: the first character has a hint of its own even if it also has a default
// character. A default character that can't be found falls through to the general hint, whose key
// is made from the speaker's kind.
std::string DialogueInspector::HintOf(const DialogueSpeaker& speaker) const {
  if (speaker.id == FirstCharacter()) return QueltLoc::Get("dialogues.speaker.first.hint");
  if (speaker.kind == DialogueSpeaker::Character) {
    if (const auto character = QueltCharacters::Library().FindHere(speaker.defaultCharacter))
      return QueltLoc::Get("dialogues.speaker.default", {character->Name()});
  }
  return QueltLoc::Get("dialogues.speaker." + speaker.kind + ".hint");
}

void DialogueInspector::Speakers(Node& page) {
  Box& head = CreatorUI::Row(page, "SpeakersHead", 8, 34);
  CreatorUI::Overline(head, "dialogues.speakers.title");
  CreatorUI::IconButton(head, "EditSpeakers", "tune", "dialogues.speakers.edit.tip",
                        {studio_.Get(), &DialogueStudio::OpenSettings}, ControlSize::Small);
  for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) {
    Box& row = CreatorUI::Row(page, "Speaker_" + speaker.id, 10, 44);
    DialogueKinds::SpeakerDot(row, &speaker, 30);
    Box& words = CreatorUI::Column(row, "Words", 0);
    CreatorUI::Words(words, speaker.Name(), TextRole::BodyStrong).SetWrap(false).SetOverflow(Overflow::Ellipsis);
    CreatorUI::Words(words, HintOf(speaker), TextRole::Caption, ColorRole::TextSecondary)
        .SetWrap(false)
        .SetOverflow(Overflow::Ellipsis);
  }
}

void DialogueInspector::Keys(Node& page) {
  CreatorUI::Overline(page, "dialogues.script.keys");
  // The first of each pair stands on the key cap, the second ends the key of its explanation:
  // "Tab" is explained by "dialogues.script.key.tab".
  const std::pair<std::string, const char*> keys[] = {{QueltLoc::Get("keyboard.return"), "enter"},
                                                      {"Tab", "tab"},
                                                      {"@", "at"},
                                                      {"/", "slash"},
                                                      {"Ctrl+R", "record"},
                                                      {QueltLoc::Get("dialogues.script.key.backName"), "back"}};
  for (const auto& [name, key] : keys) {
    Box& row = CreatorUI::Row(page, "Key", 12, 26);
    Box& cap = CreatorUI::Pill(row, name, CreatorUI::C(ColorRole::SurfaceRaised), CreatorUI::C(ColorRole::TextPrimary));
    Factory::Size(cap, 76, 24, 0);
    CreatorUI::Label(row, std::string("dialogues.script.key.") + key, TextRole::BodySmall, ColorRole::TextSecondary)
        .SetWrap(false);
  }
}

// ---- a line

void DialogueInspector::Line(Node& page, const DialogueNode& node) {
  const DialoguePlace place{node.id};
  DialogueFields::Speaker(page, *studio_, place);
  // Until it has a name of its own, nobody knows who that is.
  const DialogueSpeaker* speaker = studio_->dialogue().Speaker(node.speaker);
  if (speaker && speaker->id == FirstCharacter() && speaker->Name() == QueltLoc::Get("dialogues.speaker.defaultSlot"))
    CreatorUI::Hint(page, "dialogues.speaker.first.hint");
  // Remembered so that Write can put the cursor here.
  words_ = DialogueFields::Words(page, *studio_, place, studio_->language(), 84);
  DialogueFields::Moods(page, *studio_, place);
  studio_->voices().Pills(page, node.id, studio_->dialogue().languages);
  ClueEditor::Button(page, {.now = node.clue,
                            .save = {this,
                                     [this, step = node.id](const std::optional<ClueDef>& clue) {
                                       // Uses the id from when the button was built. A clue that
                                       // is saved after another step was selected still reaches
                                       // this line, and none is saved if the line has been
                                       // removed.
                                       studio_->Do([&](DialogueDef& dialogue) {
                                         if (DialogueNode* open = dialogue.Node(step)) open->clue = clue;
                                       });
                                     }},
                            .redraw = {this, &DialogueInspector::Build},
                            .words = node.text.Get(),
                            .hintKey = "kit.clue.adds.line.hint",
                            .part = studio_->Watched({node.id})});
  Box& more = CreatorUI::Row(page, "More", 10, 40);
  CreatorUI::Button(more, "dialogues.line.edit", ButtonVariant::Secondary, "tune",
                    {this, [this, step = node.id] { studio_->OpenLine(step); }}, ControlSize::Small,
                    "dialogues.line.edit.tip");
  if (!node.gesture.empty()) {
    const Color colour = CreatorUI::C(ColorRole::TextSecondary);
    CreatorUI::Pill(more, QueltAnimations::NameOf(node.gesture), colour.WithAlpha(0.14f), colour);
  }
}

// ---- a choice

void DialogueInspector::Choice(Node& page, const DialogueNode& node) {
  // Two lists that run side by side: the dropdown shows names, and the picked position is looked
  // up in ids. The first entry stands for anyone and has the empty id. With player roles p1 and
  // p2, ids is "", p1, p2, and picking 2 stores p2.
  std::vector<std::string> names{QueltLoc::Get("dialogues.choice.pickedBy.any")}, ids{""};
  for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) {
    if (speaker.kind != DialogueSpeaker::PlayerRole) continue;
    names.push_back(speaker.Name());
    ids.push_back(speaker.id);
  }
  CreatorUI::Overline(page, "dialogues.choice.answers");
  // Reply opens the first reply when this is empty. An id that this choice has as well is kept, so
  // the reply of that id is open.
  if (!node.Reply(openReply_)) openReply_.clear();  // of another choice
  for (const DialogueReply& reply : node.replies) Reply(page, node, reply);
  // Has to come after the loop, because Reply sets words_ to the new reply's field. The exchange
  // empties newReply_ while asking, so later rebuilds don't pull the cursor there again.
  if (!std::exchange(newReply_, {}).empty()) Write();
  CreatorUI::Button(
      page, "dialogues.reply.add", ButtonVariant::Ghost, "add",
      {this,
       [this, step = node.id] {
         // Both are set inside the change, so that a rebuild that follows finds the new reply open
         // and ready for writing.
         studio_->Do([&](DialogueDef& dialogue) { openReply_ = newReply_ = DialogueSteps(dialogue).AddReply(step); });
       }},
      ControlSize::Small, "dialogues.reply.add.tip")
      .SetInteractable(node.replies.size() < DialogueSteps::Most);
  CreatorUI::Hint(page, "dialogues.choice.hint");
  // The empty id is always in the list, so a size above 1 means that there is at least one player
  // role to choose.
  if (ids.size() > 1) {
    Box& row = CreatorUI::LabelledRow(page, "dialogues.choice.pickedBy", LabelWidth, "dialogues.choice.pickedBy.tip");
    CreatorUI::Dropdown(row, names, CreatorLists::PlaceIn(ids, node.speaker),
                        {this, [this, ids](int picked) {
                           ChangeNode([&](DialogueNode& open) { open.speaker = ids[static_cast<size_t>(picked)]; });
                         }});
  }
}

// All that belongs to a reply stands below it while one writes it.
void DialogueInspector::Reply(Node& page, const DialogueNode& node, const DialogueReply& reply) {
  const DialoguePlace place{node.id, reply.id};
  // The one way by which the fields below change this reply. It holds copies of both ids, since
  // the callbacks run long after the references given to this method, and looks up step and reply
  // again each time. If either is gone, edit isn't called.
  const auto change = [this, step = node.id, id = reply.id](const std::function<void(DialogueReply&)>& edit) {
    studio_->Do([&](DialogueDef& dialogue) {
      DialogueNode* open = dialogue.Node(step);
      if (DialogueReply* one = open ? open->Reply(id) : nullptr) edit(*one);
    });
  };
  Box& card = CreatorUI::Card(page, "Reply_" + reply.id, ColorRole::SurfaceSunken, 12, 10, 8);
  Box& top = CreatorUI::Row(card, "Top", 8);
  Label& letter = CreatorUI::Words(top, reply.id, TextRole::BodyStrong);
  DialogueKinds::Tint(letter, DialogueKinds::Of(DialogueNode::Choice).colour);
  Factory::Size(letter, 18, 38, 0);
  TextField& words = DialogueFields::Words(top, *studio_, place, studio_->language(), AsHighAsWords::Least);
  // The first reply's field is taken, unless a later one is new: with A, B and the new C, words_
  // is set at A, kept at B and replaced at C.
  if (!words_ || reply.id == newReply_) words_ = words;
  words.node().Add<AsHighAsWords>();
  CreatorUI::FieldBoxOf(words).Get<UI::QueltField>()->ShowEdgeOnlyInUse();
  // Can't be pressed once only DialogueSteps::Fewest replies are left.
  CreatorUI::IconButton(
      top, "Remove", "delete", "dialogues.reply.remove.tip",
      {this,
       [this, place] {
         studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).RemoveReply(place.step, place.reply); });
       }},
      ControlSize::Small, ButtonVariant::Ghost)
      .SetInteractable(node.replies.size() > DialogueSteps::Fewest);
  Answer(card, place);

  Box& more = CreatorUI::Column(card, "More", 8);
  Box& points = CreatorUI::LabelledRow(more, "dialogues.reply.points", ReplyLabel, "dialogues.reply.points.tip");
  TextField& amount = CreatorUI::Field(points, "", UI::QueltNumbers::Say(reply.points, "0.##"), {}, 60, true);
  amount.ended.Listen(Action<const std::string&>(this, [this, place, change, &amount](const std::string& typed) {
    // Looked up afresh, because the points or their unit may have changed since the field was
    // built.
    const DialogueNode* open = studio_->dialogue().Node(place.step);
    const DialogueReply* now = open ? open->Reply(place.reply) : nullptr;
    if (!now) return;
    const float most = now->percent ? 100 : 1000;
    // A comma counts as a decimal point, and what can't be read becomes 0. "12,5" gives 12.5,
    // "abc" gives 0, and "250" gives 250 as plain points but 100 as percent. Negative points are
    // allowed down to the same limit.
    const float value = std::clamp(Numbers::ParseFloat(Text::Replace(typed, ",", ".")).value_or(0), -most, most);
    // Points aren't part of the shape, so no rebuild would correct the field; it is told the value
    // that was really taken.
    amount.SetQuietly(UI::QueltNumbers::Say(value, "0.##"));
    // Leaving the field without a new value makes no change to the dialogue.
    if (value != now->points) change([&](DialogueReply& edited) { edited.points = value; });
  }));
  // The order of the two entries matters: percent being false or true serves as position 0 or 1,
  // and picking position 1 turns it on.
  CreatorUI::Dropdown(points,
                      {QueltLoc::Get("dialogues.reply.points.plain"), QueltLoc::Get("dialogues.reply.points.percent")},
                      reply.percent, Action<int>(this, [change](int picked) {
                        change([&](DialogueReply& edited) { edited.percent = picked == 1; });
                      }));
  SkillPicker::Row(more, "dialogues.reply.skill", "dialogues.reply.skill.tip", ReplyLabel, reply.skill,
                   Action<const std::string&>(this, [change](const std::string& picked) {
                     change([&](DialogueReply& edited) { edited.skill = picked; });
                   }));
  DialogueFields::Choice(CreatorUI::LabelledRow(more, "dialogues.reply.when", ReplyLabel), "dialogues.reply.when.",
                         Offered(), reply.when, Action<const std::string&>(this, [change](const std::string& picked) {
                           change([&](DialogueReply& edited) { edited.when = picked; });
                         }));
  ClueEditor::Button(more, {.now = reply.clue,
                            .save = {this,
                                     [change](const std::optional<ClueDef>& clue) {
                                       change([&](DialogueReply& edited) { edited.clue = clue; });
                                     }},
                            .redraw = {this, &DialogueInspector::Build},
                            .words = reply.text.Get(),
                            .hintKey = "kit.clue.adds.reply.hint",
                            .part = studio_->Watched(place)});
  CalmFields(more.node());
  // Happens at the first reply that is built, and from then on the id is set, so the others stay
  // closed.
  if (openReply_.empty()) openReply_ = reply.id;
  // The fields of all replies are built, but those of only one are shown. That lets the listener
  // below switch between replies without a rebuild.
  more.node().SetActive(openReply_ == reply.id);
  // Entering another reply's words only shows and hides what is there. A rebuild at this moment
  // would replace the very field that was just entered.
  words.selected.Listen(Action<const std::string&>(this, [this, id = reply.id, &page](const std::string&) {
    openReply_ = id;
    for (Node* other : page.children()) {
      // Looks only at cards named as Reply names them, so other children of the page keep their
      // state.
      if (Node* fields = other->Child("More"); fields && other->name.starts_with("Reply_"))
        fields->SetActive(other->name == "Reply_" + id);
    }
  }));
}

// What is said to a reply is written right below it. Its first letter makes the line.
void DialogueInspector::Answer(Node& card, const DialoguePlace& reply) {
  // Gives the id of the line that the reply leads to, or nothing if it leads nowhere or to another
  // type of step. It takes the dialogue as an argument because it is asked both outside a change
  // and within one.
  const auto lineOf = [reply](const DialogueDef& dialogue) {
    const DialogueNode* next = dialogue.Node(dialogue.Next(reply.step, reply.reply));
    return next && next->type == DialogueNode::Line ? next->id : std::string();
  };
  const DialogueKinds::Kind& kind = DialogueKinds::Of(DialogueNode::Line);
  Box& row = CreatorUI::Row(card, "Answer", 8);
  CreatorUI::Icon(row, kind.icon, 18, ColorRole::TextSecondary);
  const std::string line = lineOf(studio_->dialogue()), language = studio_->language();
  // With a line there is a field of that line, like the ones elsewhere in the studio. Without one
  // there is only an empty area that belongs to no step yet.
  TextField& words = line.empty()
                         ? CreatorUI::Area(row, "dialogues.reply.answer.placeholder", "", {}, AsHighAsWords::Least)
                         : DialogueFields::Words(row, *studio_, {line}, language, AsHighAsWords::Least);
  words.node().Add<AsHighAsWords>();
  CreatorUI::FieldBoxOf(words).Get<UI::QueltField>()->ShowEdgeOnlyInUse();
  // The rest is for the empty area, which has to make its line first; an existing line's field
  // comes from DialogueFields::Words.
  if (!line.empty()) return;
  words.limit = static_cast<int>(DialogueFields::LongestText);
  words.changed.Listen(Action<const std::string&>(this, [this, reply, lineOf, language](const std::string& typed) {
    // Blanks alone don't make a line. Once there is one, they pass, so that its text can be
    // emptied again.
    if (Text::IsBlank(typed) && lineOf(studio_->dialogue()).empty()) return;
    studio_->Type(reply.Key() + "/answer", [&](DialogueDef& dialogue) {
      // The step or the reply may have been removed while the area was still open, and then there
      // is nothing to attach a line to.
      if (!dialogue.Node(reply.step) || !dialogue.Node(reply.step)->Reply(reply.reply)) return;
      std::string answer = lineOf(dialogue);
      // Asked at every letter, but a line is inserted only while none is found. For "Hi", the "H"
      // inserts it and sets its text; if "Hi" arrives here too, it finds that line and overwrites
      // the text.
      if (answer.empty()) answer = DialogueSteps(dialogue).Insert(DialogueNode::Line, {reply.step, reply.reply});
      dialogue.Node(answer)->text.Set(language, typed);
    });
    // Asked anew after the change, since only now does the reply lead to the line whose id is
    // passed on.
    studio_->Typed(lineOf(studio_->dialogue()));
  }));
}

// ---- one of several lines

void DialogueInspector::Random(Node& page, const DialogueNode& node) {
  CreatorUI::Hint(page, "dialogues.random.hint");
  for (int i = 0; i < static_cast<int>(node.variants.size()); ++i) {
    // The third value is the position of the variant. Variants are told apart by it alone, so it
    // names another one as soon as an earlier variant is removed.
    const DialoguePlace place{node.id, "", i};
    Box& card = CreatorUI::Card(page, "Variant" + std::to_string(i), ColorRole::SurfaceSunken, 12, 12, 8);
    Box& top = CreatorUI::Row(card, "Top", 6, 32);
    Factory::Size(
        CreatorUI::Label(top, "characters.phrases.variant", TextRole::Caption, ColorRole::TextSecondary, {i + 1}), -1,
        -1, 1);
    CreatorUI::IconButton(top, "Edit", "tune", "dialogues.line.edit.tip",
                          {this, [this, place] { studio_->OpenLine(place.step, place.variant); }}, ControlSize::Small);
    CreatorUI::IconButton(top, "Remove", "delete", "characters.phrases.removeVariant.tip",
                          {this,
                           [this, i] {
                             ChangeNode([&](DialogueNode& open) {  // another device may have taken one out
                               if (i < std::ssize(open.variants)) open.variants.erase(open.variants.begin() + i);
                             });
                           }},
                          ControlSize::Small, ButtonVariant::Ghost)
        .SetInteractable(node.variants.size() > DialogueSteps::Fewest);
    DialogueFields::Speaker(card, *studio_, place, 70);
    DialogueFields::Words(card, *studio_, place, studio_->language(), 56);
    studio_->voices().Pills(card, place.Key(), studio_->dialogue().languages);
  }
  CreatorUI::Button(page, "characters.phrases.addVariant", ButtonVariant::Secondary, "add",
                    {this,
                     [this] {
                       ChangeNode([](DialogueNode& open) {
                         // Copied before the new variant is added: afterwards back() would be the
                         // new one, and the list may have moved in memory. The first variant of
                         // all starts without a speaker.
                         const std::string speaker = open.variants.empty() ? "" : open.variants.back().speaker;
                         open.variants.emplace_back().speaker = speaker;
                       });
                     }},
                    ControlSize::Small);
}

// ---- an end

void DialogueInspector::End(Node& page, const DialogueNode& node) {
  Box& row = CreatorUI::LabelledRow(page, "dialogues.end.outcome", LabelWidth, "dialogues.end.outcome.tip");
  TextField& field = CreatorUI::Field(row, "dialogues.end.outcome.placeholder", node.outcome, {});
  field.limit = LongestOutcome;
  field.ended.Listen(Action<const std::string&>(this, [this, step = node.id, &field](const std::string& typed) {
    // Trimmed before it is judged, so an outcome of blanks counts as empty.
    const std::string outcome = Text::Trim(typed);
    const DialogueNode* open = studio_->dialogue().Node(step);
    if (outcome.empty()) return field.SetQuietly(open ? open->outcome : "");  // it keeps the one it has
    // Only a field that was really altered leads to a change, not one that was merely entered and
    // left.
    if (!field.altered()) return;
    studio_->Do([&](DialogueDef& dialogue) {
      if (DialogueNode* end = dialogue.Node(step)) end->outcome = outcome;
    });
  }));
  FieldName(page, "dialogues.end.tone");
  std::vector<std::string> keys;
  // Keeps the order of Tones, because the picked position is used as an index into Tones below.
  for (const std::string_view tone : DialogueWording::Tones) keys.push_back("dialogues.tone." + std::string(tone));
  CreatorUI::Choice(
      page, "Tone", {keys.begin(), keys.end()},
      CreatorLists::PlaceIn(DialogueWording::Tones, std::string_view(node.tone)),
      {this, [this](int picked) {
         ChangeNode([&](DialogueNode& open) { open.tone = DialogueWording::Tones[static_cast<size_t>(picked)]; });
       }});
  CreatorUI::Hint(page, "dialogues.end.hint");
}

}  // namespace Quelt::Creator
