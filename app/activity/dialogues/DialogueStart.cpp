/*
 * Lets a person set up a dialogue and start it for themselves or for others in the room. Open and
 * OpenOn settle which dialogue it is, Reset fills in the choices from it, and Build shows the
 * window, whose controls write back into the members. Where other rows depend on a choice, its
 * control calls Build again, which makes the rows anew from those members. Go gathers them into a
 * Setup, and Begin hands it to DialogueOwnRuns or SharedRuns, depending on the mode.
 */
#include "app/activity/dialogues/DialogueStart.h"

#include "app/activity/dialogues/DialogueOwnRuns.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/documents/LibraryReading.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/CreatorPick.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using Modes = DialogueModes;

namespace {

constexpr float NameWidth = 170;  // of what one chooses, beside the lists

// A dialogue can start if its start names a node that exists; an empty or outdated id finds none.
bool CanStart(const DialogueDef& dialogue) { return dialogue.Node(dialogue.start); }
std::string ModeKey(std::string_view mode) { return "dialogues.mode." + std::string(mode); }
// Text that is no number gives 0, the same value that stands for nobody in a role.
int32_t ActorIn(const std::string& text) { return Numbers::ParseInt(text).value_or(0); }

}  // namespace

void DialogueStart::Boot() {
  RoomTools::Add({.id = "dialogues",
                  .group = RoomTool::Group::Leading,
                  .order = 4,
                  .icon = "forum",
                  .label = "dialogues.start.wrist",
                  .tip = "room.tools.dialogues.line",
                  .press = &DialogueStart::Open,
                  .shown = [] { return QueltPlayers::HostsHere(); }});
}

// There is one window object, made when it is first needed; its choices last from one opening to
// the next as long as Reset doesn't replace them.
DialogueStart& DialogueStart::Ensure() {
  if (!instance_) instance_ = &Scenes::Kept().Add("QueltDialogueStart").Add<DialogueStart>();
  return *instance_;
}

void DialogueStart::Open() { Ensure().OpenWindow().Forget(); }

// Doesn't wait for the library, since the caller brings the dialogue along. Earlier choices of
// cast, roles and mode are replaced.
void DialogueStart::OpenOn(std::shared_ptr<const DialogueDef> dialogue) {
  DialogueStart& window = Ensure();
  window.Reset(std::move(dialogue));
  window.Build();
}

Task<> DialogueStart::OpenWindow() {
  // A failed reading matters only if there is nothing to show; with some dialogues at hand the
  // window opens all the same.
  if (!co_await IsRead(&QueltDialogues::Library()) && QueltDialogues::Here().empty())
    co_return UI::QueltToasts::ShowKey("dialogues.start.failed", UI::ToastKind::Error);
  // The dialogue of the last time is fetched anew by its id, so that a changed version is picked
  // up; one that the library no longer knows gives null.
  std::shared_ptr<const DialogueDef> chosen = dialogue_ ? QueltDialogues::Library().Known(dialogue_->id) : nullptr;
  const auto isOfScene = [](const DialogueDef& one) { return QueltOrganizer::BelongsHere(DialogueDef::Kind, one.id); };
  for (const DialogueDef& one : QueltDialogues::Here()) {
    // Takes the first that can start, and gives it up only for one that belongs to the scene. With
    // nothing remembered and A, B, C in the list, of which B and C belong here, A is taken first,
    // then B, and C changes nothing.
    if (CanStart(one) && (!chosen || (isOfScene(one) && !isOfScene(*chosen))))
      chosen = QueltDialogues::Library().Known(one.id);
  }
  // Cleared after its id was used above. If nothing was chosen it stays null, and Fill shows the
  // empty window.
  dialogue_ = nullptr;
  if (chosen) Reset(std::move(chosen));
  Build();
}

// Characters that the author meant play their speakers, then others that are here; roles go round among the people.
void DialogueStart::Reset(std::shared_ptr<const DialogueDef> dialogue) {
  dialogue_ = std::move(dialogue);
  const std::string& usual = dialogue_->settings.defaultMode;
  mode_ = usual.empty() ? Modes::EachOwn : usual;
  cast_ = QueltDialogues::CastFor(*dialogue_);
  roles_.clear();
  const std::vector<RoomPlayer*>& everyone = Net::EveryoneNow();
  size_t next = 0;
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    // `next` moves on with roles only, not with other speakers: three roles and the people 5 and 8
    // give 5, 8, 5. With nobody there the role gets 0.
    if (speaker.kind == DialogueSpeaker::PlayerRole)
      roles_[speaker.id] = everyone.empty() ? 0 : everyone[next++ % everyone.size()]->person;
    // Leaves alone what CastFor has filled. The lookup adds an empty entry for a speaker without
    // one, and it stays empty, that is nobody, if no free character is found.
    if (speaker.kind != DialogueSpeaker::Character || !cast_[speaker.id].empty()) continue;
    for (const QueltCharacter* character : QueltCharacter::Present()) {
      const auto same = [&](const auto& entry) { return entry.second == character->Id(); };
      // Looks through the whole cast, including speakers further down the list, so a character
      // meant for one of them isn't given away here.
      if (!character->Body() || std::ranges::any_of(cast_, same)) continue;
      cast_[speaker.id] = character->Id();
      break;
    }
  }
  picker_ = SharedRun::Me();
}

// Whom the dialogue would start for at this moment. It is worked out anew at each call, so the
// button, the role lists and Go follow those who come and leave.
std::vector<int32_t> DialogueStart::People() const {
  // Offline there is one entry with the id 0; an empty list would disable the start button and
  // make Go return.
  if (!Net::Online()) return {0};
  if (forWhom_ == OnlyMe) return {SharedRun::Me()};
  std::vector<int32_t> people;
  const bool ofRole = forWhom_.starts_with(RolePrefix);
  for (const RoomPlayer* player :
       ofRole ? QueltPlayers::InRole(forWhom_.substr(std::string_view(RolePrefix).size())) : Net::Everyone()) {
    // Ticks count only when people are chosen one by one. A tick of somebody who has left does no
    // harm, as the loop runs over those who are here.
    if (forWhom_ != Chosen || ticked_.contains(player->person)) people.push_back(player->person);
  }
  return people;
}

// ---- the window

void DialogueStart::Build() {
  // The window and its listeners are made once; a second round of listeners would refill it
  // several times for one arrival.
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltDialogueStart", "dialogues.start.title", 1160);
    modal_->Closing.Listen(Action<>(this, [this] { modal_->Show(false); }));
    modal_->NeedsWidth(1000);
    // Refills and doesn't call Build, because Build would open a closed window whenever somebody
    // comes or leaves.
    const auto follow = [this](RoomPlayer&) {
      if (modal_->IsShown()) modal_->Refill({this, &DialogueStart::Fill});
    };
    Net::PlayerArrived->Listen(Action<RoomPlayer&>(this, follow));
    Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, follow));
  }
  modal_->Refill({this, &DialogueStart::Fill});
  modal_->Show(true);
}

void DialogueStart::Fill() {
  Node &body = *modal_->body, &footer = *modal_->footer;
  CreatorPick::Options options;
  for (const DialogueDef& one : QueltDialogues::Here()) {
    // The last value tells whether the dialogue belongs to the scene, the same test that
    // OpenWindow uses for its preference.
    if (CanStart(one)) options.push_back({one.id, one.Name(), QueltOrganizer::BelongsHere(DialogueDef::Kind, one.id)});
  }
  if (!dialogue_ || options.empty()) return BuildEmpty(body, footer);
  Box& columns = CreatorUI::Row(body, "Columns", 22, -1, Align::UpperLeft);
  Box &left = CreatorUI::Column(columns, "Left", 10), &right = CreatorUI::Column(columns, "Right", 10);
  Factory::Size(left, 480, -1, 0);
  Factory::FillWidth(right);
  CreatorPick::Field(CreatorUI::LabelledRow(left, "dialogues.start.dialogue", NameWidth), std::move(options),
                     dialogue_->id, Action<const std::string&>([](const std::string& id) {
                       // Another dialogue goes through OpenOn and so through Reset, since the cast
                       // and roles are kept by the ids of the old one's speakers.
                       if (auto chosen = QueltDialogues::Library().Known(id)) OpenOn(std::move(chosen));
                     }));
  BuildCast(left);
  // Comes before BuildRoles and the count below: it may set forWhom_ back to Everyone, and both of
  // them ask People, which reads it.
  BuildPeople(left);
  BuildRoles(left);
  if (mode_ != Modes::EachOwn)
    CreatorUI::SwitchRow(left, "dialogues.start.late", "dialogues.start.late.hint", late_,
                         {this, [this](bool on) { late_ = on; }});
  CreatorUI::SwitchRow(left, "dialogues.start.record", "dialogues.start.record.hint", record_,
                       {this, [this](bool on) { record_ = on; }});
  BuildModes(right);

  CreatorUI::Spring(footer);
  CreatorUI::Button(footer, "common.cancel", ButtonVariant::Secondary, "", {this, [this] { modal_->Show(false); }});
  const int count = static_cast<int>(People().size());
  QueltButton& go =
      CreatorUI::Button(footer, "dialogues.start.go", ButtonVariant::Primary, "play_arrow", {this, &DialogueStart::Go});
  // Replaces the button's plain label by one with the number of people, in the plural form that
  // fits it. At 0 the button is disabled.
  UI::LocalizedText::Say(go.label.Get(), QueltLoc::PluralKey("dialogues.start.go", count), {count});
  go.SetInteractable(count > 0);
}

void DialogueStart::BuildEmpty(Node& body, Node& footer) {
  CreatorLinks::Row(body, "dialogues.start.none", "dialogues.new",
                    Action<>(this,
                             [this] {
                               // Closes this window first, so that it doesn't stay open along with
                               // the library.
                               modal_->Show(false);
                               QueltLibrary::OpenNew("dialogues");
                             }),
                    "add");
  CreatorUI::Spring(footer);
  CloseButton(footer, {this, [this] { modal_->Show(false); }});
}

// Shows the words of the entries and hands the value of the picked one to `pick`; both lists keep
// the same order, so an index fits either.
void DialogueStart::AddChoice(Node& row, const std::vector<Entry>& entries, std::string_view current,
                              const Action<const std::string&>& pick) {
  std::vector<std::string> words, values;
  for (const Entry& entry : entries) {
    words.push_back(entry.words);
    values.push_back(entry.value);
  }
  // The last place goes along for a value that isn't in the list; in the lists of cast and roles
  // it is the entry for nobody.
  const int chosen = CreatorLists::PlaceIn(values, current, static_cast<int>(values.size()) - 1);
  // Holds copies of the values and of `pick`, because the entries are the caller's local list and
  // are gone when somebody picks.
  CreatorUI::Dropdown(row, words, chosen,
                      Action<int>([values, pick](int index) { pick(values[static_cast<size_t>(index)]); }));
}

// A row with somebody's name, as they or their author wrote it.
namespace {
Node& NamedRow(Node& parent, const std::string& name) {
  Box& row = CreatorUI::Row(parent, "Row", 12, 40);
  ::Label& label = CreatorUI::Words(row, name, TextRole::BodySmall);
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, NameWidth, 22);
  return row;
}
}  // namespace

void DialogueStart::BuildCast(Node& column) {
  std::vector<Entry> here;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    if (character->Body()) here.push_back({character->Id(), character->Name()});
  }
  // The empty value is what DialogueStage::Playing takes for a speaker whom nobody plays. It has
  // to stay last for the fallback in AddChoice.
  here.push_back({"", QueltLoc::Get("dialogues.preview.nobody")});
  bool first = true;
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (speaker.kind != DialogueSpeaker::Character) continue;
    // True for the first such speaker only, so the heading appears once, and not at all in a
    // dialogue without characters.
    if (std::exchange(first, false)) CreatorUI::Overline(column, "dialogues.start.cast");
    // The id is copied into the action, which may be called long after this loop. No Build is
    // needed afterwards, as no other row depends on the cast.
    AddChoice(NamedRow(column, speaker.Name()), here, cast_[speaker.id],
              {this, [this, id = speaker.id](const std::string& character) { cast_[id] = character; }});
  }
}

void DialogueStart::BuildPeople(Node& column) {
  std::vector<Entry> entries;
  for (const char* whom : {Everyone, Chosen, OnlyMe})
    entries.push_back({whom, QueltLoc::Get("dialogues.start." + std::string(whom))});
  for (const RoleDef& role : QueltPlayers::Setup().roles)
    entries.push_back({RolePrefix + role.id, QueltLoc::Get("dialogues.start.role", {role.Name()})});
  // A role that was picked earlier may be gone from the setup. This must happen before the list is
  // built, so that it shows what People will go by.
  if (std::ranges::none_of(entries, [&](const Entry& entry) { return entry.value == forWhom_; })) forWhom_ = Everyone;
  Box& row = CreatorUI::LabelledRow(column, "dialogues.start.forWhom", NameWidth);
  row.node().name = "ForWhom";
  // Rebuilt because the ticks below, the candidates for roles and the number on the button depend
  // on this choice.
  AddChoice(row, entries, forWhom_, {this, [this](const std::string& whom) {
                                       forWhom_ = whom;
                                       Build();
                                     }});
  if (forWhom_ != Chosen) return;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    // The action keeps the number and not the player, who may have left by the time the switch is
    // used.
    const int32_t actor = player->person;
    CreatorLists::SwitchRow(column, Net::NameOf(player), ticked_.contains(actor), {this, [this, actor](bool on) {
                                                                                     if (on)
                                                                                       ticked_.insert(actor);
                                                                                     else
                                                                                       ticked_.erase(actor);
                                                                                     Build();
                                                                                   }});
  }
}

std::vector<DialogueStart::Entry> DialogueStart::Candidates() const {
  std::vector<Entry> candidates;
  for (int32_t actor : People()) {
    // Leaves out ids for which no player is found, so the result can be shorter than People, or
    // empty.
    if (const RoomPlayer* player = Net::WhoIs(actor))
      candidates.push_back({std::to_string(actor), Net::NameOf(player)});
  }
  return candidates;
}

void DialogueStart::BuildRoles(Node& column) {
  // When everybody has the dialogue alone, there are no roles to share out and nobody who picks
  // for the others.
  if (mode_ == Modes::EachOwn) return;
  const std::vector<Entry> candidates = Candidates();
  std::vector<Entry> orNobody = candidates;
  // ActorIn turns this value back into 0, which is also what Reset gives a role when nobody is
  // there.
  orNobody.push_back({"0", QueltLoc::Get("dialogues.start.nobody")});
  bool first = true;
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (speaker.kind != DialogueSpeaker::PlayerRole) continue;
    if (std::exchange(first, false)) CreatorUI::Overline(column, "dialogues.start.roles");
    AddChoice(NamedRow(column, speaker.Name()), orNobody, std::to_string(roles_[speaker.id]),
              {this, [this, id = speaker.id](const std::string& actor) { roles_[id] = ActorIn(actor); }});
  }
  // Just these two modes need one person who picks or decides, and without candidates there is
  // nobody to offer.
  if ((mode_ != Modes::OneForAll && mode_ != Modes::Discuss) || candidates.empty()) return;
  const auto isPicker = [&](const Entry& entry) { return entry.value == std::to_string(picker_); };
  // Somebody who picks must take part. If picker_ is 4 and the candidates are 2 and 7, it becomes
  // 2, before the list below shows it.
  if (std::ranges::none_of(candidates, isPicker)) picker_ = ActorIn(candidates.front().value);
  AddChoice(CreatorUI::LabelledRow(
                column, mode_ == Modes::Discuss ? "dialogues.start.decider" : "dialogues.start.picker", NameWidth),
            candidates, std::to_string(picker_),
            {this, [this](const std::string& actor) { picker_ = ActorIn(actor); }});
}

void DialogueStart::BuildModes(Node& column) {
  CreatorUI::Overline(column, "dialogues.start.modes");
  Box& now = CreatorUI::Card(column, "Mode", ColorRole::SurfaceRaised);
  ShowChosen(now);
  CreatorUI::Label(now, ModeKey(mode_), TextRole::BodyStrong);
  CreatorUI::Label(now, ModeKey(mode_) + ".hint", TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  Box& others = CreatorUI::Grid(CreatorUI::Foldout(column, "dialogues.modes", "dialogues.start.modes.change"), "Modes",
                                {280, 42}, 6);
  for (const std::string_view mode : Modes::All) {
    if (mode == mode_) continue;
    // A new mode rebuilds the window, since the switch for latecomers, the roles and the row for
    // who picks depend on it.
    QueltButton& card = CreatorUI::Button(others, ModeKey(mode), ButtonVariant::Secondary, "",
                                          {this,
                                           [this, mode] {
                                             mode_ = mode;
                                             Build();
                                           }},
                                          ControlSize::Medium, ModeKey(mode) + ".hint");
    card.label->SetOverflow(Overflow::Ellipsis);
  }
}

// ---- starting

void DialogueStart::Go() {
  // Asked again on the press and not taken from the button, which shows the number from the last
  // time the window was filled.
  std::vector<int32_t> people = People();
  if (!dialogue_ || people.empty()) return;
  modal_->Show(false);
  // The cast and roles are copied, so the window still has them at its next opening. `whom`
  // carries a role on and is empty for the other choices, whose people are in the list alone.
  Begin({.dialogue = dialogue_,
         .cast = cast_,
         .mode = mode_,
         .people = std::move(people),
         .roles = roles_,
         .picker = picker_,
         .late = late_,
         .record = record_,
         .whom = forWhom_.starts_with(RolePrefix) ? forWhom_ : ""})
      .Forget();
}

// Takes the setup by value, because the task goes on after Go has returned. The dialogue is first
// replaced by what Saved gives, so both ways of starting use that version.
Task<> DialogueStart::Begin(SharedRuns::Setup setup) {
  setup.dialogue = co_await QueltDialogues::Saved(setup.dialogue);
  // Both are read here because the setup is moved into SharedRuns::Start below and must not be
  // used after that.
  const int count = static_cast<int>(setup.people.size());
  bool mine = std::ranges::count(setup.people, SharedRun::Me());
  if (setup.mode == Modes::EachOwn) {
    DialogueOwnRuns::Start(*setup.dialogue, setup.cast, setup.people, "", setup.record);
  } else {
    const SharedRun* run = SharedRuns::Start(std::move(setup));
    if (!run) co_return;  // the person has heard why
    // For a group the run's own state decides whether the person here takes part, and no longer
    // the list that was asked for.
    mine = run->State().Has(SharedRun::Me());
  }
  UI::QueltToasts::Success(QueltLoc::Plural("dialogues.start.started", count, {count}));
  // Raised only if the person here has a part in it, and after the start has gone through; a
  // shared run that failed has returned above.
  if (mine) (*TakesPart)();
}

}  // namespace Quelt::Creator
