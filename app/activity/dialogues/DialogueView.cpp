/*
 * Shows a dialogue run in three places: the line being said, the replies to pick from, and the
 * buttons that go on. All parts are built once and hidden; Show then fits them to the state of the
 * run, and builds the replies anew only when the offer changes. Tick keeps the typing and the
 * countdown moving between those calls. Typing is stored as a starting time, from which the
 * visible letters are worked out. A click on a reply goes back to the run through Pick.
 */
#include "app/activity/dialogues/DialogueView.h"

#include "app/activity/dialogues/SharedDriver.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltTheme;

namespace {

constexpr float TypedPerSecond = 40, HeadSize = 13;
constexpr float KeySize = 30, RowGap = 12, RowPadding = 14, NoteHeight = 20, ReplyGap = 10;

// A reply: lit under the pointer, and as long as it is what the person has picked.
class ReplyButton final : public ::Button {
 public:
  bool marked = false;
  // Setting marked causes no change of state, so whoever sets it calls this as well, as ShowGroup
  // does.
  void Light() {
    const bool lit = marked || state() == State::Hovered || state() == State::Pressed || state() == State::Selected;
    ShowChosen(node(), lit);
  }

 protected:
  void OnState(State, bool) override { Light(); }
};

::Label& Overline(Node& parent, const char* name) {
  ::Label& label = Factory::Text(parent, name, TextRole::Overline, "", "", Align::MiddleLeft);
  // Set before the size, so that the size given next is kept rather than the theme's.
  label.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
  label.SetSize(UI::QueltPhoneSize::Letters(HeadSize, UI::QueltPhoneSize::OfPlates(parent)));
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return label;
}

void Tint(::Label& label, Color colour) {
  // The themed text has to give up the colour first, so that the one set here lasts.
  if (auto* themed = label.node().Get<UI::QueltThemedText>()) themed->manageColor = false;
  label.SetColor(colour);
}

}  // namespace

DialogueView::DialogueView(Places places, Look look) : look_(look) {
  BuildSaid(places.said);
  BuildAnswers(places.replies);
  BuildButtons(places.buttons);
}

void DialogueView::BuildSaid(Node& parent) {
  Box& row = CreatorUI::Row(parent, "Subtitle", 8, -1, Align::UpperCenter);
  said_ = row.node();
  Image& plate = Factory::Panel(row, "Plate", ColorRole::Background, 14);
  plate.pointerTarget = false;
  Factory::Column(plate, 0, {17, 17, 14, 14});  // as all cards
  SaidLine& line = SaidLine::On(plate.node(), look_.words);
  who_ = line.who();
  words_ = line.words();
  // The head goes into the "Said" node, which SaidLine::On makes on the plate, so that call has to
  // come first.
  Box& head = CreatorUI::Row(*plate.node().Child("Said"), "Head", 8);
  Factory::Size(head, -1, -1, 0);
  saidHead_ = head.node();
  said_->SetActive(false);
}

// Words alone have a card of their own width. Replies below them need more, and the card is as wide as those.
void DialogueView::FitSaid(bool asWideAsReplies) {
  constexpr float Folds = 10;  // then what follows keeps its width
  Node &lines = *words_->node().parent(), &plate = *said_->Child("Plate");
  // Beside replies, both parts ask for just 10 and stretch to the width there is. Alone, -1 gives
  // them back their natural width.
  for (Node* part : {&lines, &plate})
    Factory::Size(*part, -1, -1, asWideAsReplies).SetMinWidth(Folds).SetPreferredWidth(asWideAsReplies ? Folds : -1);
  // Takes back a width that an earlier FitIn may have left on the words, which would otherwise
  // hold the card to it.
  if (asWideAsReplies) return (void)words_->node().Need<LayoutSize>().SetPreferredWidth(-1);
  // The tools share the line with the words: of a width of 600, tools of 80 leave 520.
  const float tools = saidHead_->active() ? Layout::Preferred(*saidHead_->Get<Box>(), 0) : 0;
  said_->Below<SaidLine>()->FitIn(look_.width - tools);
}

void DialogueView::BuildAnswers(Node& parent) {
  Box& column = CreatorUI::Column(parent, "Answers", 10);
  answers_ = column.node();
  Box& head = CreatorUI::Row(column, "Head", 8, 24);
  answersHead_ = head.node();
  title_ = Overline(head, "Title");
  Factory::FillWidth(*title_);
  corner_ = Factory::Text(head, "Corner", TextRole::BodyStrong, "", "", Align::MiddleRight);
  // Digits of equal width keep the countdown from shifting as it runs.
  corner_->SetTags(false).SetWrap(false).SetEvenDigits(true);
  replies_ = CreatorUI::Column(column, "Replies", ReplyGap).node();
  answers_->SetActive(false);
}

void DialogueView::BuildButtons(Node& parent) {
  Box& foot = CreatorUI::Row(parent, "Foot", 8, -1, Align::MiddleRight);
  foot_ = foot.node();
  CreatorUI::Spring(foot);
  const std::string_view tip = look_.tips ? "dialogues.play.continue.tip" : "";
  // Both buttons do the same. Show lets at most one of them appear.
  const Action<> next{this, [this] { Next(); }};
  continue_ = CreatorUI::Button(foot, "dialogues.play.continue", ButtonVariant::Primary, "arrow_forward", next,
                                ControlSize::Medium, tip);
  skip_ = CreatorUI::Button(foot, "dialogues.play.skip", ButtonVariant::Secondary, "skip_next", next,
                            ControlSize::Medium, tip);
  foot_->SetActive(false);
}

bool DialogueView::HasToolsAbove() {
  // Phones always have them above, tablets only while nobody is editing.
  return UI::QueltPhoneSize::IsPhone() || (UI::QueltPhoneSize::IsTablet() && !EditMode::IsOn());
}

Node& DialogueView::HeadOfFirst() const {
  // Goes by what is active, so it is right only after Show has set that. The foot is the last
  // resort, and Show keeps it active for the tools when neither of the others is there.
  return said_->active() ? *saidHead_ : answers_->active() ? *answersHead_ : *foot_;
}

// ---- what is said

void DialogueView::Show(DialogueRun& run, bool subtitle, bool tools) {
  // Typing starts over only for another line. Show can be called again during the same one without
  // setting it back.
  if (shown_ != run.Showing()) {
    shown_ = run.Showing();
    typedFrom_ = Clock::RealTime();
    letters_ = shown_ ? static_cast<int>(Text::Length(shown_->words)) : 0;
    if (shown_) {
      said_->Below<SaidLine>()->SetWho(shown_->who, shown_->player);
      who_->SetColor(shown_->colour);
      // Nothing is visible until Tick uncovers it, so the whole line doesn't flash up first.
      words_->SetText(shown_->words).SetVisibleCharacters(0);
    }
  }
  said_->SetActive(subtitle && shown_);
  saidHead_->SetActive(tools && !HasToolsAbove());
  const bool choosing = run.State() == DialogueRun::Phase::Choosing;
  // Replies are kept while the offer stays the same, so a button isn't replaced under the pointer
  // at each call.
  if (choosing && offer_ != run.Offers()) BuildReplies(run);
  // Has to follow BuildReplies, as it fills the rows made there. It runs at each call, because
  // votes and notes change while the offer doesn't.
  if (choosing && run.InGroup()) ShowGroup(run);
  answers_->SetActive(choosing);
  // Comes after the head was switched on or off, since FitSaid measures the tools in it.
  if (said_->active()) FitSaid(choosing || DeviceManager::IsHeadset());
  const bool line = run.State() == DialogueRun::Phase::Line;
  continue_->node().SetActive(line && run.CanContinue());
  // Continuing goes before skipping: skip appears only while the run can't continue.
  skip_->node().SetActive(line && !run.CanContinue() && run.CanSkip());
  const bool goesOn = continue_->node().active() || skip_->node().active();
  // With tools wanted but neither card nor replies to hold them, the foot stays even without a
  // button.
  foot_->SetActive(goesOn || (tools && !said_->active() && !choosing));
}

bool DialogueView::IsTyping() const {
  // At 40 letters per second, a line of 100 is typed for 2.5 seconds. A hidden card is never
  // typing.
  return said_->active() && (Clock::RealTime() - typedFrom_) * TypedPerSecond < letters_;
}

// Moves the start far enough back for the line to be over: 2.5 seconds for 100 letters, and one
// more so that rounding can't leave it typing. The next Tick shows the rest.
void DialogueView::TypeAll() { typedFrom_ = Clock::RealTime() - letters_ / TypedPerSecond - 1; }

void DialogueView::Tick(const DialogueRun& run) {
  // The added 1 shows the first letter at once: after half a second it is 21. When typing is over,
  // -1 lifts the limit.
  if (said_->active())
    words_->SetVisibleCharacters(IsTyping() ? static_cast<int>((Clock::RealTime() - typedFrom_) * TypedPerSecond) + 1
                                            : -1);
  // A deadline of 0 means there is none. SecondsSince is negative before it, so the sign is
  // turned: 12.3 seconds left are rounded up to "0:13", and "0:00" appears only when time is up.
  if (const int32_t deadline = run.Group().deadline; deadline && answers_->active()) {
    const int left = std::max(static_cast<int>(std::ceil(-SharedDriver::SecondsSince(deadline))), 0);
    corner_->SetText("0:" + Numbers::Format(left, "00"));
  }
}

// ---- the replies

// "1, 2 or 3"
std::string DialogueView::KeysWords(size_t count) const {
  std::string words = "1";
  for (size_t i = 2; i < count; ++i) words += ", " + std::to_string(i);
  // One reply gives "1", two give "1 or 2": the loop adds only those between the first and the
  // last.
  return count < 2 ? words : words + " " + QueltLoc::Get("dialogues.play.or") + " " + std::to_string(count);
}

// All are as high as the longest needs, in groups with room for the votes.
void DialogueView::BuildReplies(DialogueRun& run) {
  // Remembered so that Show doesn't build the same offer again.
  offer_ = run.Offers();
  CreatorUI::Clear(*replies_);
  // The rows refer to the nodes just cleared and to replies of the previous offer, so they go
  // together.
  rows_.clear();
  const std::string language = run.Language();
  // What a row needs besides its words. In a group, 34 is the tick of 22 and its gap of 12; with
  // keys as well, it comes to 28 + 42 + 34 = 104.
  const float beside = 2 * RowPadding + (look_.keys ? KeySize + RowGap : 0) + (run.InGroup() ? 34.0f : 0);
  const auto roomIn = [&](size_t columns) {
    const auto count = static_cast<float>(columns);
    // With a width of 600, two columns and only the padding of 28 beside the words, each has (600
    // - 10) / 2 - 28 = 267 for them.
    return (look_.width - ReplyGap * (count - 1)) / count - beside;
  };
  // Side by side, replies take less height, and one still sees who speaks. A phone has so little that long ones wrap.
  // Elsewhere, whole sentences stand one below the other.
  const bool phone = UI::QueltPhoneSize::IsPhone();
  // A headset always gets one column, other devices at most three, and never more than there are
  // replies.
  const size_t count = run.Offered().size(), most = DeviceManager::IsHeadset() ? 1 : std::min<size_t>(count, 3);
  size_t columns = 1;
  float height = 0;
  {
    ::Label& ruler = Factory::Text(*replies_, "Ruler", TextRole::Body);
    // The ruler needs the same size and wrapping as the words in AddReply, or the heights measured
    // here wouldn't fit them.
    ruler.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
    ruler.SetTags(false).SetWrap(true).SetSize(look_.reply);
    float widest = 0;  // reply, or on a phone word
    for (const DialogueReply* reply : run.Offered()) {
      const std::string words = reply->text.Get(language);
      // On a phone only the longest word has to fit a column, as replies may wrap there. Elsewhere
      // the longest reply has to fit whole.
      for (const std::string& part : phone ? Text::Split(words, " ") : std::vector{words})
        widest = std::max(widest, ruler.SetText(part).Preferred().x);
    }
    const auto heightIn = [&](size_t wanted) {
      float highest = 0;
      for (const DialogueReply* reply : run.Offered())
        highest = std::max(highest, ruler.SetText(reply->text.Get(language)).Preferred(roomIn(wanted)).y);
      // One height for all: the highest text with its margins, in groups also the note, and never
      // less than rowHeight.
      return std::max(highest + 20 + (run.InGroup() ? NoteHeight : 0), look_.rowHeight);
    };
    const auto all = [&](size_t wanted, float high) {
      // The division rounds up: 5 replies in 2 columns take 3 lines.
      return static_cast<float>((count + wanted - 1) / wanted) * (high + ReplyGap);
    };
    height = heightIn(1);
    // Columns only get narrower, so the first that is too narrow for the widest part ends the
    // search.
    for (size_t more = 2; more <= most && widest < roomIn(more); ++more) {
      const float high = heightIn(more);
      // A phone takes more columns only if that saves height. Four replies 50 high take 240 in one
      // column; at 70 in two they take 160, which wins; at 90 in three they take 200 and are
      // passed over.
      if (phone && all(more, high) >= all(columns, height)) continue;
      columns = more;
      height = high;
    }
    // Gone at once, so that it doesn't stand among the replies added next.
    DestroyNow(ruler.node());
  }
  int number = 0;
  Node* line = replies_.Get();
  for (const DialogueReply* reply : run.Offered()) {
    // With 3 columns, a new line starts before the replies at 0, 3 and 6. With one column, all go
    // straight into replies_.
    if (columns > 1 && static_cast<size_t>(number) % columns == 0) {
      line = &CreatorUI::Row(*replies_, "Line", ReplyGap, height).node();
      line->Get<RowLayout>()->SetExpand(true, false);
    }
    AddReply(*line, run, *reply, ++number, height);
  }
  answersHead_->SetActive(run.InGroup() || !DeviceManager::IsMobile());
  // In a group, ShowGroup writes the title and the corner, right after this in Show.
  if (run.InGroup()) return;
  title_->SetText(Text::Upper(QueltLoc::Get("dialogues.play.yourReply")));
  Tint(*title_, UI::QueltPaper::At(*title_, ColorRole::TextSecondary));
  // Names no key above 9, just as AddReply draws none.
  corner_->SetText(
      look_.keys ? QueltLoc::Get("dialogues.play.pressKeys", {KeysWords(std::min<size_t>(run.Offered().size(), 9))})
                 : "");
  Tint(*corner_, UI::QueltPaper::At(*corner_, ColorRole::TextSecondary));
}

void DialogueView::AddReply(Node& parent, DialogueRun& run, const DialogueReply& reply, int number, float height) {
  Image& plate = Factory::Panel(parent, "Reply_" + reply.id, ColorRole::SurfaceSunken, 12);
  Factory::Row(plate, RowGap, {RowPadding, RowPadding, 6, 6});
  Factory::Size(plate, &parent == replies_.Get() ? -1 : 0, height, 1);  // side by side, all are equally wide
  if (look_.keys && number <= 9) UI::KeyLine::Key(plate, std::to_string(number), KeySize);
  Box& column = CreatorUI::Column(plate, "Text", 2);
  Factory::FillWidth(column);
  Row row{.reply = &reply};
  row.words = Factory::Text(column, "Words", TextRole::Body);
  auto& look = *row.words->node().Get<UI::QueltThemedText>();
  look.keepAuthoredSize = true;
  look.SetColor(ColorRole::TextPrimary);
  row.words->SetTags(false).SetWrap(true).SetSize(look_.reply).SetText(reply.text.Get(run.Language()));
  row.note = Factory::Text(column, "Note", TextRole::Caption);
  row.note->SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  row.note->node().SetActive(false);
  // The labels let the pointer through to the plate, which is the button's target.
  for (::Label* label : {row.words.Get(), row.note.Get()}) label->pointerTarget = false;
  if (run.InGroup()) {
    Image& tick = CreatorUI::Icon(plate, "check_circle", 22, ColorRole::TextPrimary);
    Factory::Size(tick, 22, 22);
    tick.pointerTarget = false;
    tick.node().SetActive(false);
    row.tick = tick.node();
  }
  // The button can outlast the run, so it holds a Ref and its own copy of the id. A click after
  // the run has gone does nothing.
  const Ref<DialogueRun> whose(run);
  const std::string id = reply.id;
  ReplyButton& button = plate.node().Add<ReplyButton>([&](ReplyButton& made) {
    made.target = plate;
    // Light shows the states of this button, so the usual tint is off.
    made.tinted = false;
  });
  button.clicked.Listen(Action<>([whose, id] {
    if (whose) whose->Pick(id);
  }));
  row.button = button;
  rows_.push_back(row);
}

void DialogueView::ShowGroup(const DialogueRun& run) {
  const DialogueGroupCard& group = run.Group();
  title_->SetText(Text::Upper(group.head));
  Tint(*title_, group.live ? UI::QueltPaper::At(*title_, ColorRole::TextSecondary)
                           : UI::QueltPaper::Legible(*title_, QueltTheme::Hex("#C4B5FD")));
  // With a deadline the corner belongs to Tick, and writing here would cover the countdown.
  if (!group.deadline) corner_->SetText(group.corner);
  Tint(*corner_, UI::QueltPaper::Legible(*corner_, QueltTheme::Hex("#FBBF24")));
  for (const Row& row : rows_) {
    const bool marked = row.reply->id == group.marked;
    const auto note = group.notes.find(row.reply->id);
    // An empty note counts as none and takes its label away.
    const bool noted = note != group.notes.end() && !note->second.empty();
    row.note->node().SetActive(noted);
    if (noted) row.note->SetText(note->second);
    Tint(*row.note, UI::QueltPaper::At(*row.note, marked ? ColorRole::TextPrimary : ColorRole::TextSecondary));
    Tint(*row.words, UI::QueltPaper::At(*row.words, group.live ? ColorRole::TextPrimary : ColorRole::TextSecondary));
    // Only rows built for a group have a tick.
    if (row.tick) row.tick->SetActive(marked);
    auto& button = static_cast<ReplyButton&>(*row.button);
    button.marked = marked;
    // Once the group is no longer live, replies can still be read but not picked.
    button.SetInteractable(group.live);
    button.Light();
  }
}

}  // namespace Quelt::Creator
