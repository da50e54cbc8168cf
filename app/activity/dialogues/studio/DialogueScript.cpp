/*
 * Shows a dialogue as a column of rows to write in, and turns keys, menus and pickers into changes
 * of that dialogue. places_ holds the rows from top to bottom with their tops and heights, and
 * index_ leads from a key to its position there; Follow makes both anew when the studio reports a
 * change. Work runs each frame and builds only the rows near the view, within a time limit.
 * Changes go through the studio's Do, and Focus comes after it, since it has to find the new row
 * in places_.
 */
#include "app/activity/dialogues/studio/DialogueScript.h"

#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr double MostForRows = 0.005;  // seconds, for new rows
constexpr float Around = 300;          // what is kept ready above and below
// About 8.2 units of width for a letter. It serves only to guess the height of rows that aren't
// built yet.
constexpr float LettersInUnit = 1 / 8.2f;

// Turns the script each frame.
class Turner final : public Component {
 public:
  Ref<DialogueScript> script;
  void OnLateFrame() override {
    if (script) script->Work();
  }
};

// A sound alone counts too, so a line that has one but no text isn't replaced by a step chosen for
// its place.
bool HasWords(const DialogueLine& line) { return !line.text.IsEmpty() || !line.sound.empty(); }

}  // namespace

DialogueScript::DialogueScript(DialogueStudio& studio) : studio_(studio) {
  Image& ground = Factory::Panel(studio.window().stage(), "Ground", ColorRole::SurfaceSunken, 0);
  Factory::Stretch(ground.box());
  ground_ = ground.box();
  CreatorUI::List list = CreatorUI::Scroll(ground, "Script");
  Factory::Stretch(list.view.node().Need<Box>());
  Factory::Column(list.content, 0, {24, 24, 20, 120}, Align::UpperCenter).SetExpand(false, false);
  view_ = list.view;
  Box& content = Factory::Rect(list.content, "Lines");
  Factory::Size(content, Width, 100, 0, 0);
  content_ = content;
  list.view.node().Add<Turner>([this](Turner& turner) { turner.script = this; });
  studio.Rewritten.Listen(this, &DialogueScript::Follow);
  studio.Looked.Listen(this, &DialogueScript::Follow);
  // Typing changes the height of one row at most, so that row is measured and the list isn't made
  // anew.
  studio.Typed.Listen(this, [this](const std::string& key) {
    if (Place* place = Find(key)) Measure(*place);
  });
  studio.voices().Redraw.Listen(this, [this] {
    for (const Place& place : places_) {
      if (place.shown) place.shown->ShowTools();
    }
  });
  Follow();
}

void DialogueScript::Show(bool on) {
  if (ground_->node().active() == on) return;
  ground_->node().SetActive(on);
  // Follow does nothing while the script is hidden, so changes made in the meantime are caught up
  // with here.
  if (on) Follow();
}

// Holds one action for the next Work. A second call before then replaces the first.
void DialogueScript::Later(std::function<void()> what) { later_ = std::move(what); }

// ---- rows

void DialogueScript::Follow() {
  if (!ground_->node().active()) return;
  // Read before any row is destroyed, since the focused field may go with its row.
  const std::string writing = FocusedKey();
  // The old rows are set aside whole. Those whose key is still in the dialogue hand over their
  // height and node, so a field keeps its focus; whatever node is left in before is destroyed
  // further down.
  std::vector<Place> before = std::exchange(places_, {});
  std::unordered_map<std::string, size_t> known = std::exchange(index_, {});
  const float least = DialogueScriptRow::Height(*content_);
  for (ScriptRow& row : ScriptRow::Of(studio_->dialogue())) {
    Place place{.row = std::move(row), .height = least};
    place.key = place.row.Key();
    if (const auto old = known.find(place.key); old != known.end()) {
      place.height = before[old->second].height;
      // Emptied in the old entry, so that the clean-up below doesn't destroy a node that lives on.
      place.shown = std::exchange(before[old->second].shown, nullptr);
      if (place.shown) place.shown->Show(place.row);
    } else if (const LocText* text = place.row.HasText() ? place.row.place.Text(studio_->dialogue()) : nullptr) {
      // A new row gets a guessed height until it is built and measured. At a width of 410 about 50
      // letters fit on a line, so 120 letters add two lines to the least height.
      const float width = width_ - DialogueScriptRow::SpeakerWidth() - DialogueScriptRow::ToolsWidth -
                          static_cast<float>(place.row.depth) * DialogueScriptRow::Indent;
      const auto lines =
          std::floor(static_cast<float>(text->Get(studio_->language()).size()) / (width * LettersInUnit));
      place.height += lines * DialogueScriptRow::LineHeight;
    }
    index_.try_emplace(place.key, places_.size());
    places_.push_back(std::move(place));
  }
  for (const Place& gone : before) {
    if (gone.shown) Destroy(gone.shown->node());
  }
  refocus_.clear();
  // If the row one wrote in is gone, the focus goes to the nearest row above it that has text and
  // still exists. Each hit replaces the one before until the loop reaches the old row: of A, B and
  // C with C removed, B is left. Work then sets the focus.
  for (const Place& old : before) {
    if (writing.empty() || index_.contains(writing) || old.key == writing) break;
    if (old.row.HasText() && index_.contains(old.key)) refocus_ = old.key;
  }
  Arrange();
  BuildFirst();
}

// Without a first step there is only the way to one.
void DialogueScript::BuildFirst() {
  // The offer of a first step is built once, stays while there are no rows, and goes as soon as
  // there is one.
  if (!places_.empty()) {
    if (first_) Destroy(first_->node());
    first_ = nullptr;
    return;
  }
  if (first_) return;
  Box& first = CreatorUI::Column(*content_, "First", 12);
  first.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, 100}).SetAnchoredPosition({});
  CreatorUI::Hint(first, "dialogues.script.empty");
  CreatorUI::Button(first, "dialogues.script.first", ButtonVariant::Primary, "add",
                    {this, [this] { Insert(DialogueNode::Line, {}); }}, ControlSize::Small);
  first_ = first;
}

// Sets the tops of all rows from the given one on, and trusts the one before it to be right.
// Heights of 30 and 50 give tops of 0 and 30 + Gap. Rows that aren't built get a top as well,
// because Work searches by it.
void DialogueScript::Arrange(size_t from) {
  float top = from > 0 ? places_[from - 1].top + places_[from - 1].height + Gap : 0;
  for (size_t i = from; i < places_.size(); ++i) {
    Place& place = places_[i];
    place.top = top;
    top += place.height + Gap;
    if (!place.shown) continue;
    Box& box = *place.shown->node().Get<Box>();
    box.Place(1, place.top, place.height);
  }
  // At least 100, the height of what BuildFirst puts there when the script is empty.
  content_->node().Get<LayoutSize>()->SetPreferredHeight(std::max(top, 100.0f)).SetMinHeight(std::max(top, 100.0f));
}

// Needs the top from Arrange. The height may still be a guess, so callers measure the row
// afterwards.
void DialogueScript::Build(Place& place) {
  place.shown = DialogueScriptRow::Build(*content_, *this, place.row);
  Box& box = *place.shown->node().Get<Box>();
  box.Place(0, 0, width_);
  box.Place(1, place.top, place.height);
}

// The place has to be an element of places_, as its index is worked out from its address. A row
// that isn't built keeps its height, and differences below half a unit are ignored.
void DialogueScript::Measure(Place& place) {
  const float wanted = place.shown ? place.shown->Wanted() : place.height;
  if (std::abs(wanted - place.height) < 0.5f) return;
  // The list keeps its scroll position, so that the lines in view stay there.
  const Box& content = *view_->content();
  const float scrolled = content.anchoredPosition().y, grown = wanted - place.height;
  // The 20 is the padding above the lines. Only a row that ends above the view shifts the scroll
  // position by what it has grown.
  const bool above = place.top + place.height < scrolled - 20;
  place.height = wanted;
  Arrange(static_cast<size_t>(&place - places_.data()));
  if (above) view_->content()->SetAnchoredPosition(content.anchoredPosition() + Vector2{0, grown});
}

// In small windows, the lines are as wide as what there is.
void DialogueScript::FitWidth() {
  constexpr float Narrowest = 480;
  // Before the first layout the viewport has no width yet, and the lines would shrink to the
  // narrowest.
  if (view_->viewport()->width() < 1) Layout::Update();
  const float room = view_->viewport()->width() - view_->content()->node().Get<ColumnLayout>()->padding().Along(0);
  const float width = std::clamp(room, Narrowest, Width);
  // The new width is stored even when the change is too small to act on.
  if (std::abs(width - std::exchange(width_, width)) < 0.5f) return;
  Factory::Size(*content_, width_);
  for (Place& place : places_) {
    if (place.shown) place.shown->node().Get<Box>()->Place(0, 0, width_);
  }
  // The rows need their new width before they can tell which height they want.
  Layout::Update();
  for (Place& place : places_) {
    if (place.shown) Measure(place);
  }
}

void DialogueScript::Work() {
  // The width comes first because heights depend on it. The postponed action follows, as it may
  // change the rows, and then the focus, which may build one.
  FitWidth();
  // Emptied before the call, so that the action can itself ask for another one.
  if (auto what = std::exchange(later_, nullptr)) what();
  Focus(std::exchange(refocus_, {}));
  const float top = view_->content()->anchoredPosition().y - 20, height = view_->viewport()->height();
  const double until = Clock::SinceStart() + MostForRows;
  const auto end = [](const Place& place) { return place.top + place.height; };
  // Tops and ends grow from row to row, so a binary search finds the first row that reaches the
  // area kept ready.
  auto place = std::ranges::lower_bound(places_, top - Around, {}, end);
  for (auto away = places_.begin(); away != places_.end(); ++away) {
    // Rows are built within 300 of the view but go offstage only beyond 600, so one just built
    // isn't sent off at once. They are kept, with whatever is in their fields.
    const bool off = end(*away) < top - 2 * Around || away->top > top + height + 2 * Around;
    if (away->shown) away->shown->node().Get<Box>()->SetOffstage(off);
  }
  for (; place != places_.end() && place->top < top + height + Around; ++place) {
    if (place->shown) continue;
    // Checked before each row, so a row once begun is finished. The rest waits for the next frame.
    if (Clock::SinceStart() > until) break;
    Build(*place);
    // Measuring moves the rows below, and the loop then goes by their corrected tops.
    Measure(*place);
  }
}

// The pointer leads into places_ and is good only until Follow makes that anew. Callers therefore
// copy row.place before they change the dialogue.
DialogueScript::Place* DialogueScript::Find(const std::string& key) {
  const auto found = index_.find(key);
  return found == index_.end() ? nullptr : &places_[found->second];
}

// ---- where one writes

std::string DialogueScript::FocusedKey() const {
  const Node* selected = EventSystem::Selected();
  const auto* keys = selected ? selected->Get<DialogueScriptKeys>() : nullptr;
  // A field that belongs to another script doesn't count.
  return keys && keys->script.Get() == this ? keys->key : "";
}

std::string DialogueScript::FocusedStep() const {
  const auto place = index_.find(FocusedKey());
  return place == index_.end() ? "" : places_[place->second].row.place.step;
}

// Takes the key of a row or just the id of a step. An unknown or empty one leaves the focus where
// it is.
void DialogueScript::Focus(const std::string& key) {
  if (key.empty()) return;
  // A focus set on purpose outranks the one Follow left for the next frame, which would otherwise
  // take it away again.
  refocus_.clear();
  Place* place = Find(key);
  if (!place) {  // the first text of that step
    const auto first = std::ranges::find_if(places_, [&](const Place& one) {
      return one.row.place.step == key && (one.row.HasText() || one.row.kind == ScriptRow::End);
    });
    if (first == places_.end()) return;
    place = &*first;
  }
  // The row may be far from the view, so it is built here without regard to the time limit. The
  // first layout lets it be measured, the second applies the new height before the field gets the
  // focus.
  if (!place->shown) Build(*place);
  Layout::Update();
  Measure(*place);
  Layout::Update();
  if (place->shown->field()) UI::QueltTabKey::Focus(place->shown->field()->node());
}

// The direction is the stride through places_: 1 goes down, -1 goes up, and 0 is not allowed, as
// the loop would stand still. Rows without text are passed over, except ends, and beyond the first
// or last row nothing happens.
void DialogueScript::Go(const std::string& key, int direction) {
  const Place* from = Find(key);
  if (!from) return;
  for (auto at = static_cast<int>(from - places_.data()) + direction; at >= 0 && at < static_cast<int>(places_.size());
       at += direction) {
    const Place& next = places_[static_cast<size_t>(at)];
    if (next.row.HasText() || next.row.kind == ScriptRow::End) return Focus(next.key);
  }
}

std::vector<std::string> DialogueScript::SpeakersAbove(const std::string& key) const {
  std::vector<std::string> above;
  const auto found = index_.find(key);
  // Goes upwards, so the nearest speaker comes first. The index drops before it is used, which
  // leaves out the row itself: from 3 it reads 2, 1 and 0. An unknown key starts from the foot of
  // the script.
  for (size_t i = found == index_.end() ? places_.size() : found->second; i-- > 0;) {
    if (const DialogueLine* line =
            places_[i].row.kind == ScriptRow::Line ? places_[i].row.place.Line(studio_->dialogue()) : nullptr)
      above.push_back(line->speaker);
  }
  return above;
}

// ---- keys

void DialogueScript::Insert(const std::string& type, const DialogueSteps::Exit& after, const std::string& replaced) {
  std::string added;
  // Gathered before the change, while places_ still matches the dialogue.
  const std::vector<std::string> above = SpeakersAbove(replaced.empty() ? after.step : replaced);
  studio_->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    // The speaker is chosen as seen from the step to be replaced, if there is one, and otherwise
    // from the step that the new one follows.
    const DialogueSteps::Exit from{replaced.empty() ? after.step : replaced, after.port};
    added = steps.Insert(type, after, replaced, type == DialogueNode::Line ? steps.NextSpeaker(from, above) : "");
  });
  Focus(added);
}

void DialogueScript::Enter(const std::string& key) {
  const Place* place = Find(key);
  if (!place || place->row.kind == ScriptRow::End) return;
  const DialoguePlace at = place->row.place;
  const TextField* field = place->shown ? place->shown->field() : nullptr;
  // Only a step's own line can count as empty, not a variant or a reply. Enter then stays on it,
  // so that pressing it repeatedly doesn't pile up empty lines.
  const bool empty = place->row.kind == ScriptRow::Line && at.variant < 0 && (!field || Text::IsBlank(field->text()));
  if (empty) return Focus(key);
  // The id of the reply serves as the port: after a reply the new line follows that answer, and
  // after a line, where it is empty, the plain exit.
  Insert(DialogueNode::Line, {at.step, at.reply});
}

void DialogueScript::Add() {
  const std::string key = FocusedKey();
  const Place* place = Find(key);
  if (place && place->row.kind == ScriptRow::End) {  // nothing follows an end: the line comes before it
    if (place == places_.data()) return;
    const ScriptRow& above = (place - 1)->row;
    // The new line hangs on the exit that the row above stands for. A port row names that exit in
    // port, the others in reply. Other kinds of row offer none, so nothing is added.
    if (!above.HasText() && above.kind != ScriptRow::Step && above.kind != ScriptRow::Port) return;
    return Insert(DialogueNode::Line,
                  {above.place.step, above.kind == ScriptRow::Port ? above.port : above.place.reply});
  }
  if (place) return Insert(DialogueNode::Line, {place->row.place.step, place->row.place.reply});
  // With no row in focus, the line goes to the first open exit from the top. If none is open, only
  // an empty script gets a line.
  const auto last = std::ranges::find(places_, ScriptRow::Open, [](const Place& place) { return place.row.kind; });
  if (last != places_.end()) return Insert(DialogueNode::Line, {last->row.place.step, last->row.port});
  if (places_.empty()) Insert(DialogueNode::Line, {});
}

void DialogueScript::Tab(const std::string& key) {
  const Place* place = Find(key);
  if (!place) return;
  const DialoguePlace at = place->row.place;
  // Tab adds more of the same to a reply or a variant. On a plain line it adds a reply to the
  // choice that follows, or puts in a choice if something else or nothing follows.
  if (place->row.kind == ScriptRow::Reply) return AddReply(at.step);
  if (at.variant >= 0) return AddVariant(at);
  const std::string next = studio_->dialogue().Next(at.step);
  const DialogueNode* follows = studio_->dialogue().Node(next);
  if (follows && follows->type == DialogueNode::Choice) return AddReply(next);
  Insert(DialogueNode::Choice, {at.step, ""});
}

void DialogueScript::AddReply(const std::string& choice) {
  const DialogueNode* node = studio_->dialogue().Node(choice);
  if (!node) return;
  // At the limit nothing changes: a notice says so, and the focus goes to the last reply.
  if (node->replies.size() >= DialogueSteps::Most) {
    UI::QueltToasts::ShowKey("dialogues.script.maxReplies");
    return Focus(choice + "/" + node->replies.back().id);
  }
  std::string added;
  studio_->Do([&](DialogueDef& dialogue) { added = DialogueSteps(dialogue).AddReply(choice); });
  Focus(choice + "/" + added);
}

void DialogueScript::AddVariant(const DialoguePlace& after) {
  const DialogueNode* node = studio_->dialogue().Node(after.step);
  if (!node) return;
  if (node->variants.size() >= DialogueSteps::Most) {
    UI::QueltToasts::ShowKey("dialogues.script.maxVariants");
    return Focus(after.Key());
  }
  studio_->Do([&](DialogueDef& dialogue) {
    std::vector<DialogueLine>& variants = dialogue.Node(after.step)->variants;
    DialogueLine line;
    // The new variant starts with the speaker of the one it follows. After variant 1 it stands at
    // 2, and the variants from there on move down by one.
    line.speaker = variants[static_cast<size_t>(after.variant)].speaker;
    variants.insert(variants.begin() + after.variant + 1, std::move(line));
  });
  Focus(DialoguePlace{after.step, "", after.variant + 1}.Key());
}

void DialogueScript::RemoveEmpty(const std::string& key) {
  const Place* place = Find(key);
  if (!place || place->row.kind == ScriptRow::End) return;
  const DialoguePlace at = place->row.place;
  const DialogueNode* node = studio_->dialogue().Node(at.step);
  if (!node) return;
  std::string above;
  // Looked up before the removal, while the positions are still right. If no text stands above, it
  // stays empty and Focus does nothing.
  for (size_t i = index_[key]; above.empty() && i-- > 0;) {
    if (places_[i].row.HasText()) above = places_[i].key;
  }
  if (place->row.kind == ScriptRow::Reply) {
    if (node->replies.size() <= DialogueSteps::Fewest) return;
    // The focus goes to the reply before, or to the second when the first is removed: of A, B and
    // C, removing either A or C leads to B. Its id is copied because the removal changes the list.
    const auto before = std::ranges::find(node->replies, at.reply, &DialogueReply::id);
    const std::string next = before == node->replies.begin() ? node->replies[1].id : std::prev(before)->id;
    studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).RemoveReply(at.step, at.reply); });
    return Focus(at.step + "/" + next);
  }
  if (at.variant >= 0) {
    if (node->variants.size() <= DialogueSteps::Fewest) return;
    studio_->Do([&](DialogueDef& dialogue) {
      std::vector<DialogueLine>& variants = dialogue.Node(at.step)->variants;
      variants.erase(variants.begin() + at.variant);
    });
    // Removing variant 2 leads to 1. Removing variant 0 leads to 0 again, which is by then the one
    // that followed.
    return Focus(DialoguePlace{at.step, "", std::max(at.variant - 1, 0)}.Key());
  }
  // The only step of a dialogue can't be removed this way.
  if (studio_->dialogue().nodes.size() < 2) return;
  studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).CloseGap(at.step); });
  Focus(above);
}

void DialogueScript::Record() {
  const std::string key = FocusedKey();
  const Place* place = Find(key);
  if (place && place->row.kind == ScriptRow::Line) studio_->voices().ToggleRecording(key, studio_->language());
}

// ---- choosing

void DialogueScript::OfferSpeakers(const std::string& key) {
  const Place* place = Find(key);
  if (!place || !place->shown) return;
  const DialoguePlace at = place->row.place;
  const DialogueLine* line = at.Line(studio_->dialogue());
  if (!line) return;
  Picker::Group group{.titleKey = "dialogues.speakers.title"};
  for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) {
    const char* icon = speaker.kind == DialogueSpeaker::Narrator    ? "volume_up"
                       : speaker.kind == DialogueSpeaker::Character ? "person"
                                                                    : "person_pin_circle";
    group.rows.push_back({speaker.id, speaker.Name(), "", icon});
  }
  // Stands among the speakers with "+" in place of an id; the pick below tells it apart and opens
  // the settings.
  group.rows.push_back({"+", QueltLoc::Get("dialogues.script.speakers.edit"), "", "tune"});
  Box& field = *place->shown->field()->node().Get<Box>();
  Picker::Open(field, {.groups = {std::move(group)},
                       .chosen = line->speaker,
                       .pick = {this, [this, at, key](const std::string& picked) {
                                  if (picked == "+") return studio_->OpenSettings();
                                  studio_->Do([&](DialogueDef& dialogue) {
                                    // The line is looked up again in the dialogue being changed,
                                    // since it may have moved or gone while the picker was open.
                                    if (DialogueLine* said = at.Line(dialogue)) said->speaker = picked;
                                  });
                                  Focus(key);
                                }}});
}

void DialogueScript::OfferSteps(const std::string& key) {
  const Place* place = Find(key);
  if (!place || !place->shown) return;
  const DialoguePlace at = place->row.place;
  const DialogueLine* line = at.Line(studio_->dialogue());
  // A line without words makes way for the chosen step. After one with words, or after a reply,
  // the step is put in behind.
  const bool replaces = line && !HasWords(*line);
  OfferSteps(*place->shown->field()->node().Get<Box>(), {at.step, at.reply}, replaces ? at.step : "");
}

void DialogueScript::OfferSteps(Box& at, const DialogueSteps::Exit& after, const std::string& replaced) {
  Picker::Group group{.titleKey = "dialogues.map.new"};
  for (const DialogueKinds::Kind& kind : DialogueKinds::Palette) {
    const std::string type(kind.type);
    // Kinds that aren't ready are left out of the list.
    if (kind.ready)
      group.rows.push_back(
          {type, DialogueKinds::Name(type), QueltLoc::Get("dialogues.node." + type + ".hint"), std::string(kind.icon)});
  }
  Picker::Open(at, {.groups = {std::move(group)}, .pick = {this, [this, after, replaced](const std::string& type) {
                                                             Insert(type, after, replaced);
                                                           }}});
}

void DialogueScript::RemoveStep(const std::string& step) {
  studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).CloseGap(step); });
}

// After the removal, nothing would lead to the branches behind this step.
Task<> DialogueScript::AskToRemove(std::string step) {
  const DialogueNode* node = studio_->dialogue().Node(step);
  if (!node) co_return;
  const std::string title = QueltLoc::Get("dialogues.script.deleteStep.title", {DialogueKinds::Name(node->type)}),
                    body = QueltLoc::Get("dialogues.script.deleteStep.body"), yes = QueltLoc::Get("common.delete"),
                    no = QueltLoc::Get("common.cancel");
  const UI::Answer answer = co_await UI::QueltPopup::Ask(
      {.title = title, .message = body, .confirm = yes, .cancel = no, .destructive = true});
  // While the question was open, the script, the studio or the step may have gone, so each is
  // checked again. The step is held by value for the same reason.
  if (answer == UI::Answer::Yes && !Ended() && studio_ && studio_->dialogue().Node(step)) RemoveStep(step);
}

void DialogueScript::OpenMenu(const ScriptRow& row, Box& at) {
  using Item = QueltContextMenu::Item;
  // A copy for the actions below, which run later, when the row itself may have been replaced.
  const DialoguePlace place = row.place;
  const DialogueNode* node = studio_->dialogue().Node(place.step);
  if (!node) return;
  const Ref<Box> anchor(at);
  const Action<> insert(this, [this, place, anchor] {
    // The box may be destroyed while the menu is open; then there is nowhere to open the picker,
    // and nothing happens.
    if (anchor) OfferSteps(*anchor, {place.step, place.reply});
  });
  const Action<> graph(this, [this, place] { studio_->ShowInMap(place.step); });
  const Action<> remove(this, [this, place] { RemoveStep(place.step); });
  std::vector<Item> items;
  if (row.kind == ScriptRow::Line) {
    items = {Item::Keyed("dialogues.script.more.edit", "tune",
                         {this, [this, place] { studio_->OpenLine(place.step, place.variant); }}),
             Item::Keyed("dialogues.script.more.insert", "add", insert),
             Item::Keyed("dialogues.script.more.graph", "account_tree", graph), Item::Line()};
    // Without a variant the row is the whole step, so deleting it takes out the step. Otherwise
    // only that one line goes, and not once the fewest allowed are left.
    if (place.variant < 0) {
      items.push_back(Item::Keyed("dialogues.script.more.delete", "delete", remove, true));
    } else {
      const Action<> drop(this, [this, place] {
        studio_->Do([&](DialogueDef& dialogue) {
          DialogueNode* line = dialogue.Node(place.step);
          if (!line || place.variant >= std::ssize(line->variants)) return;  // it went while the menu was open
          line->variants.erase(line->variants.begin() + place.variant);
        });
      });
      items.push_back(Item::Keyed("dialogues.script.more.deleteVariant", "delete", drop, true)
                          .Off(node->variants.size() <= DialogueSteps::Fewest));
    }
  } else if (row.kind == ScriptRow::Reply) {
    const Action<> drop(this, [this, place] {
      studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).RemoveReply(place.step, place.reply); });
    });
    items = {Item::Keyed("dialogues.reply.add", "add", {this, [this, place] { AddReply(place.step); }})
                 .Off(node->replies.size() >= DialogueSteps::Most),
             Item::Keyed("dialogues.script.more.insertReply", "add", insert),
             Item::Keyed("dialogues.script.more.graph", "account_tree", graph), Item::Line(),
             Item::Keyed("dialogues.script.more.deleteReply", "delete", drop, true)
                 .Off(node->replies.size() <= DialogueSteps::Fewest)};
  } else {
    items = {Item::Keyed("dialogues.script.more.setUp", "tune", graph)};
    // True only for a step whose single exit is the unnamed one, so that it is clear where an
    // inserted step would go.
    const bool plain = node->Exits() == std::vector<std::string>{""};
    if (plain) items.push_back(Item::Keyed("dialogues.script.more.insert", "add", insert));
    items.push_back(Item::Line());
    const Action<> ask(this, [this, place] { AskToRemove(place.step).Forget(); });
    // A step with one plain exit leaves a gap that can be closed, and an end has no exits to lose,
    // so both go without a question. Others ask first, because of the branches behind them.
    const bool leaf = plain || node->type == DialogueNode::End;
    items.push_back(Item::Keyed("dialogues.script.more.deleteStep", "delete", leaf ? remove : ask, true));
  }
  const auto corners = at.Corners();
  QueltContextMenu::Open({corners[0].x, corners[0].y}, items);
}

}  // namespace Quelt::Creator
