/*
 * Shows a running dialogue to whoever plays it: words, replies, tools and history, on a card of
 * the screen or on two panels in a headset. QueltDialogues::Started hands the run to the one kept
 * hud, which attaches itself to it. What changes the look mostly just sets stale_, and OnFrame
 * then calls Redraw, which builds missing parts, decides whether a bubble's words need a subtitle,
 * and passes the run to the view. Keys and buttons go the other way and call Continue, Pick or
 * Stop on the run. Detach has to undo all that Attach and Redraw set up before another run is
 * taken.
 */
#include "app/activity/dialogues/DialogueHud.h"

#include "app/activity/dialogues/DialogueBubble.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/moving/GoBeside.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/TalkView.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Phase = DialogueRun::Phase;
using UI::ScreenPlace, UI::ScreenPlaces, UI::QueltStandingNotice;

namespace {

constexpr const char* PauseNotice = "dialogue";
constexpr char32_t WalkerIcon = 0xE536;
constexpr double ReadPause = 1.2, LookEvery = 0.2, UnreadableFor = 0.4;  // seconds
constexpr float LeastDistance = 1.5f, ComesBack = 0.5f;                  // metres
constexpr float PanelUnit = 0.0012f;                                     // metres, in a headset
constexpr float CardPadding = 34;

// The camera that flies over the space holds its maker still all the time: then only a window counts.
bool IsCovered() {
  if (!EditMode::IsOn()) return QueltMoveLock::Held();
  return UI::QueltHoldsFocus::Current() || QueltEditPresenter::IsCovered();
}

constexpr float BetweenPlates = 8;

// Where replies follow the words that ask for them, both lie on one plate: this fills the gap between theirs, and the
// round corners beside it.
void AddJoint(Node& offer) {
  // Reaches 20 units up, over the gap of 8 and 12 more of the plate above, and 16 down into the
  // plate it hangs on.
  constexpr float Above = BetweenPlates + 12, Below = 16, Inset = 17;
  Image& joint = Factory::Rect(offer, "Joint").node().Add<Image>();
  joint.SetColor(SaidLine::Paper);
  joint.pointerTarget = false;
  CreatorUI::Loose(joint);
  joint.box().SetAnchors({0, 1}, {1, 1}).SetOffsetMin({0, -Below}).SetOffsetMax({0, Above});
  Image& line = Factory::Divider(joint, "Line");
  line.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 0.5f}).SetSizeDelta({-2 * Inset, 1});
  line.box().SetAnchoredPosition({0, -Above});
  // Redraw shows it while words and replies stand there together.
  joint.node().SetActive(false);
}

// What is said lies on white, the replies on a plate of their own. What holds both shows nothing itself.
Node& Replies(Node& plate) {
  // The themed images are switched off, here and on the offer, so that the colours set by hand
  // stay.
  plate.Get<UI::QueltThemedImage>()->SetEnabled(false);
  plate.Get<Image>()->SetColor({0, 0, 0, 0});
  plate.Get<Image>()->pointerTarget = false;
  if (Node* edge = plate.Child("Edge")) edge->SetActive(false);
  // Without padding, the two inner plates reach the full width of the outer one.
  plate.Get<ColumnLayout>()->SetPadding({});
  Node& offer = CreatorUI::Card(plate, "Offer", ColorRole::Surface, 16, 17, BetweenPlates).node();
  offer.Get<UI::QueltThemedImage>()->SetEnabled(false);
  offer.Get<Image>()->SetColor(SaidLine::Paper);  // as the words above
  AddJoint(offer);
  return offer;
}

}  // namespace

void DialogueHud::Boot() {
  Scenes::Kept().Add("QueltDialogueHud").Add<DialogueHud>();
  QueltDialogues::Started->Listen(Action<DialogueRun&>(&DialogueHud::Begin));
  ScreenBusy::With->Add(&DialogueHud::IsOpen);
  UI::FaintFrame::FacesTalker->Add([] { return IsOpen() && TalkView::Face(); });
  ScreenPlaces::TalkInRoom->Add(&DialogueHud::IsOpen);  // its words may hang there, in a bubble
  QueltCharacter::NamedElsewhere->Add(&DialogueBubble::IsOver);
  // IsOpen comes first because it makes sure that instance_ and run_ are there before they are
  // used.
  PCPlayerUiManager::StandsStill->Add([] { return IsOpen() && instance_->run_->State() == Phase::Choosing; });
  InteractableFocus::Elsewhere->Add(&DialogueHud::HasUseKey);
}

void DialogueHud::OnCreate() {
  instance_ = this;
  QueltLoc::Changed().Listen(this, &DialogueHud::OnLanguage);
}

// A paused talk counts as not open, so those who ask here let the person walk, and use other
// things, until it goes on.
bool DialogueHud::IsOpen() {
  const DialogueRun* run = instance_ ? instance_->run_.Get() : nullptr;
  return run && run->State() != Phase::Paused && run->State() != Phase::Ended;
}

// During a talk with a character, E doesn't open things beside it. A voice without a character leaves E alone.
bool DialogueHud::HasUseKey() { return IsOpen() && instance_->run_->Anchor() && !EditMode::IsOn(); }

void DialogueHud::Begin(DialogueRun& run) {
  if (instance_) instance_->Attach(run);
}

void DialogueHud::Attach(DialogueRun& run) {
  // Stops listening to the run before, and clears its panels, notices and times, so that nothing
  // of it shows in the new talk.
  Detach();
  run_ = run;
  stale_ = true;
  run.Changed.Listen(this, &DialogueHud::OnChanged);
  run.Ended.Listen(this, &DialogueHud::OnEnded);
  Wake();
}

void DialogueHud::Detach() {
  if (run_) {
    run_->Changed.Stop(this);
    run_->Ended.Stop(this);
  }
  run_ = nullptr;
  framed_ = nullptr;
  historyOpen_ = subtitle_ = wasSubtitle_ = false;
  // For both times, -1 means that none is set.
  continueAt_ = unreadableSince_ = -1;
  // With run_ empty and historyOpen_ false, these two calls only take down: the history panel, the
  // light on the character and the notice.
  ShowHistory();
  ShowPause();
  QueltPointerMode::Drop(this);
  Drop();
}

// Takes down the built parts but keeps the run, so that the next Redraw can build them anew. On a
// screen the history is a card of its own and stays; ShowHistory looks after it.
void DialogueHud::Drop() {
  view_ = nullptr;
  if (lines_) historyPanel_ = nullptr;  // it stands there, and goes with them
  for (Node* part : {frame_.Get(), lines_.Get(), replies_.Get()}) {
    if (part) Destroy(*part);
  }
  frame_ = lines_ = replies_ = nullptr;
  card_ = nullptr;
}

// Replies that already stand there have to be read too.
void DialogueHud::OnLanguage() {
  if (!run_) return;
  Drop();
  stale_ = true;
}

// ---- building it

void DialogueHud::Build() {
  // Earlier tools belonged to parts that are gone. ShowTools has to come last, since it may hang
  // the new ones on a row of the view.
  tools_ = nullptr;
  if (DeviceManager::IsHeadset())
    BuildInHeadset();
  else
    BuildOnScreen();
  view_->Next.Listen(this, &DialogueHud::Next);
  ShowTools();
}

void DialogueHud::BuildOnScreen() {
  const bool phone = DeviceManager::IsMobile();
  bool narrow = false;
  width_ = 0;
  Ref<Node> held;
  if (EditMode::IsOn()) {  // its author tries it: what people see while they play is away
    Canvas& canvas = CreatorUI::Canvas("QueltDialogue", OverEditing);
    frame_ = canvas.node();
    narrow = canvas.node().Get<Box>()->width() < UI::QueltUiScale::Narrow;
    Box& plate = CreatorUI::Card(canvas, "Card", ColorRole::Surface, 16, 17, 8);
    plate.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize(0, narrow ? 640.0f : 900.0f).SetAnchoredPosition({0, 36});
    plate.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
    PlayPaper::Under(plate.node());
    held = plate.node();
  } else {
    // The card is kept when only its content is built again, so FitWidth doesn't lose its place on
    // the screen.
    if (!card_) card_ = ScreenPlaces::Add(ScreenPlace::Conversation, "Dialogue").FillWidth();
    const UI::ScreenCard& card = *card_;
    frame_ = card.node();
    narrow = Canvas::Of(card)->node().Get<Box>()->width() < UI::QueltUiScale::Narrow;
    width_ = WidthHere();
    held = card.body();
  }
  // A guess until the place has its width: about 652 on phones, 640 in a narrow window, 900
  // otherwise. FitWidth builds again when the true width differs.
  if (width_ <= 0) width_ = phone ? 880 / 1.35f : narrow ? 640.0f : 900.0f;
  Node& body = *held;
  offer_ = Replies(body);
  // The offer has to exist by now, because the view gets it as the place for the replies. Words
  // get the width less the card's padding, so 900 leaves 866.
  view_ = Make<DialogueView>(DialogueView::Places{body, *offer_, body},
                             DialogueView::Look{.width = width_ - CardPadding,
                                                .words = 22,
                                                .reply = phone || !narrow ? 20.0f : 17.0f,
                                                .rowHeight = phone ? 60.0f : 54.0f,
                                                .keys = !phone,
                                                .tips = !phone});
  // Replies added the offer before the view put its own parts into the body, so it stands first
  // until it is moved. With three children the index is 1, the middle.
  offer_->SetIndex(static_cast<int>(body.children().size()) - 2);  // below the words, above the buttons
}

// Cards get their width once the places are given out: until then it is not known.
float DialogueHud::WidthHere() const {
  constexpr float Least = 300;
  const Box* place = card_ ? card_->node().parent()->Get<Box>() : nullptr;
  // A place of 300 units or less counts as not laid out yet and gives 0, which the callers take as
  // unknown.
  return place && place->width() > Least ? place->width() : 0;
}

// In a window that has become smaller, replies need more lines.
void DialogueHud::FitWidth() {
  const float now = WidthHere();
  // Nothing is built again for an unknown width or a change of less than a unit; otherwise small
  // shifts in the layout would rebuild the card again and again.
  if (now <= 0 || std::abs(now - width_) < 1) return;
  view_ = nullptr;
  // Tools above the card hang in frame_, which clearing the body doesn't reach. They go at once,
  // because Redraw builds new ones in this same frame.
  if (tools_) DestroyNow(*tools_);
  CreatorUI::Clear(card_->body());
  stale_ = true;
}

Node& DialogueHud::Panel(const char* name, Vector2 size, Align align) {
  Node& node = Scenes::Kept().Add(name);
  // Hidden until Redraw decides which of the panels has something to show.
  node.SetActive(false);
  node.layer = static_cast<uint8_t>(Layers::Number("UI"));
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(620);
    canvas.textSharpness = 4;
  });
  OverWorld::Set(node, true);
  node.Add<PointerTester>();
  node.Add<RayTester>();
  node.Need<Box>().SetSize(size);
  // At this scale, a panel 760 units wide measures about 0.91 metres in the room.
  node.SetLocalScale(One * PanelUnit);
  Factory::Column(node, 10, {}, align).SetExpand(true, false);
  return node;
}

void DialogueHud::BuildInHeadset() {
  // Words and replies get separate panels, so that each can be hidden and placed by itself. The
  // width of 724 below leaves 18 free on either side of 760.
  lines_ = Panel("QueltDialogueLines", {760, 600}, Align::LowerCenter);
  replies_ = Panel("QueltDialogueReplies", {760, 900}, Align::MiddleCenter);
  Node& lines = CreatorUI::Column(*lines_, "Card", 10).node();
  Node& replies = CreatorUI::Card(*replies_, "Card", ColorRole::Surface, 18, 18, 10).node();
  PlayPaper::Under(replies);
  view_ = Make<DialogueView>(
      DialogueView::Places{lines, replies, lines},
      DialogueView::Look{.width = 724, .words = 32, .reply = 30, .rowHeight = 72, .keys = false, .tips = false});
}

// History and the ways out, at the end of the uppermost row; under fingers above the card, so that faces stay in view.
void DialogueHud::ShowTools() {
  const DialogueSettings& settings = run_->Def->settings;
  Box& row = CreatorUI::Row(DialogueView::HasToolsAbove() ? *frame_ : view_->HeadOfFirst(), "Tools", 6, -1,
                            Align::MiddleRight);
  tools_ = row.node();
  if (DialogueView::HasToolsAbove()) {
    row.node().SetIndex(0);
    row.node().Get<RowLayout>()->SetPadding({0, 0, 0, 6});  // off the card
    CreatorUI::Spring(row);
  } else {
    Factory::Size(row, -1, -1, 0);
  }
  const float finger = UI::QueltFingerSize::Apart(row.node(), 0) / UI::QueltPhoneSize::OfPlates(row.node());
  const auto add = [&](const char* name, const char* icon, const char* tip, Action<> press) {
    QueltButton& button =
        CreatorUI::IconButton(row, name, icon, tip, press, ControlSize::Small, ButtonVariant::Secondary);
    if (finger > 0) Factory::Size(button, finger, finger);
  };
  // The button only turns the flag and marks the hud stale; ShowHistory opens or closes the panel
  // during the next Redraw.
  if (settings.showHistory) {
    add("History", "forum", "dialogues.play.history.tip", {this, [this] {
                                                             historyOpen_ = !historyOpen_;
                                                             stale_ = true;
                                                           }});
  }
  if (const Ref<SharedRun> shared(run_->Shared()); shared && shared->MayStop()) {
    QueltButton& stop =
        CreatorUI::Button(row, "dialogues.shared.stopAll", ButtonVariant::Secondary, "stop",
                          {shared.Get(), &SharedRun::StopForAll}, ControlSize::Small, "dialogues.shared.stopAll.tip");
    stop.node().name = "StopAll";
    if (finger > 0) Factory::Size(stop, -1, finger);
  }
  // While its author tries it, Back ends the talk at once. For others, Leave asks first.
  if (run_->options.preview)
    add("Back", "arrow_back", "dialogues.play.back.tip", {run_.Get(), &DialogueRun::Stop});
  else if (settings.showLeave)
    add("Leave", "close", "dialogues.play.leave.tip", {this, [this] { AskToLeave().Forget(); }});
  // Above the card, the row already holds the spring that pushes the buttons to the right. A row
  // with nothing beyond that is taken away, and tools_ is emptied so that Redraw tells the view
  // there are none.
  const size_t least = DialogueView::HasToolsAbove() ? 1 : 0;
  if (row.node().children().size() > least) return;
  Destroy(row.node());
  tools_ = nullptr;
}

// ---- keeping it up to date

void DialogueHud::OnFrame() {
  if (!run_) {
    // The run may be gone while its view still stands: then Detach clears up. After that the hud
    // rests until Attach wakes it.
    if (view_) Detach();
    return Rest();
  }
  const double now = Clock::RealTime();
  // Whether a bubble can be read takes a look through the scene, so this is done five times a
  // second and not in each frame.
  if (now >= nextLook_) {
    nextLook_ = now + LookEvery;
    if (run_->Showing() && run_->Showing()->inBubble && NeedsSubtitle() != subtitle_) stale_ = true;
    // Its author tries it from wherever the studio was opened, and couldn't walk up to the character.
    if (!run_->InGroup() && !run_->options.preview) WatchDistance();
  }
  // Pausing, continuing or a key may end the run, so each step from here on checks run_ anew.
  if (run_ && continueAt_ >= 0 && now >= continueAt_) {
    continueAt_ = -1;
    run_->Continue();
  }
  if (run_ && !DeviceManager::IsHeadset()) HearKeys();
  if (run_ && view_) FitWidth();
  if (run_ && (stale_ || (!frame_ && !lines_))) Redraw();
  if (run_ && view_) view_->Tick(*run_);
  if (run_) FrameSpeaker();
}

void DialogueHud::Redraw() {
  // Cleared first: if something below marks the hud stale again, the next frame draws once more.
  stale_ = false;
  if (!view_ || (!frame_ && !lines_)) {  // the first time, or the scene took it along
    view_ = nullptr;
    Build();
  }
  const bool paused = run_->State() == Phase::Paused;
  subtitle_ = !paused && run_->Showing() && NeedsSubtitle();
  // A waiting Continue belongs to the subtitle that somebody has just typed out. Without a
  // subtitle it must not skip what is said now.
  if (!subtitle_) continueAt_ = -1;
  // Either the bubble or the card shows the words, so the bubble isn't drawn while the subtitle is
  // there.
  if (const DialogueBubble* bubble = paused ? nullptr : run_->BubbleNow()) bubble->BecomeSubtitle(subtitle_);
  view_->Show(*run_, subtitle_, bool(tools_));
  // The first row can be a different one after Show, for example when words give way to replies,
  // so the tools move along to it.
  if (tools_ && !DialogueView::HasToolsAbove() && tools_->parent() != &view_->HeadOfFirst())
    tools_->SetParent(&view_->HeadOfFirst(), Keep::Local);
  if (offer_) {
    const bool joined = view_->IsSaying() && view_->IsOffering();
    offer_->SetActive(view_->IsOffering());
    offer_->Child("Joint")->SetActive(joined);
    if (Node* edge = offer_->Child("Edge")) edge->SetActive(!joined);
  }
  if (card_) {  // stays in its place, also while a bubble says it all: what gives way to it doesn't come and go
    frame_->SetActive(!paused);
    card_->body().SetActive(!view_->IsEmpty());
    // For words or tools alone the card is as wide as they need; with replies it fills its place,
    // so that their buttons have the full width.
    const bool hugs = view_->HasToolsAlone() || (view_->IsSaying() && !view_->IsOffering());
    Factory::FillWidth(card_->body(), hugs ? 0 : 1);
  } else if (frame_) {
    frame_->SetActive(!paused && !view_->IsEmpty());
  }
  if (lines_) {
    lines_->SetActive(!paused && (view_->IsSaying() || !view_->IsEmpty()));
    replies_->SetActive(!paused && view_->IsOffering());
  }
  // A mouse that always points needs no holding, and can still turn the view.
  const bool points = run_->State() == Phase::Choosing && DeviceManager::IsDesktop() && !QueltPointerMode::FreeCursor();
  if (points)
    QueltPointerMode::Hold(this);
  else
    QueltPointerMode::Drop(this);
  ShowHistory();
  ShowPause();
  // Forgetting the speaker makes FindSpeaker begin the view anew when the talk goes on.
  if (paused)
    framed_ = nullptr;
  else
    FindSpeaker();
}

// Who replies still looks at who spoke last.
void DialogueHud::FindSpeaker() {
  const bool speaks = run_->State() == Phase::Line && run_->Showing() && !run_->Showing()->player;
  // A new speaker is taken when a character's line comes or nobody is framed yet. During replies
  // and the player's own lines this is null, and the last one stays.
  QueltCharacter* speaker = speaks || !framed_ ? run_->Anchor() : nullptr;
  if (!speaker || framed_ == speaker) return;
  framed_ = *speaker;
  TalkView::Begin();
}

void DialogueHud::FrameSpeaker() const {
  if (!framed_ || !framed_->Shown() || run_->State() == Phase::Paused || DeviceManager::IsHeadset()) return;
  // Once a bubble has had to give way to a subtitle, wasSubtitle_ is set and the view isn't framed
  // for words above the head.
  const bool wordsAbove = run_->Showing() && run_->Showing()->inBubble && !wasSubtitle_;
  TalkView::Frame(framed_->Head().position(), wordsAbove);
}

// A bubble behind one's back, too far away or hidden is none.
bool DialogueHud::NeedsSubtitle() {
  // More than a question: it keeps the time since when the bubble can't be read, and remembers
  // that a subtitle was needed. OnFrame and Redraw both call it, and the time goes on between
  // them.
  if (!run_->Showing()) return false;
  if (!run_->Showing()->inBubble) return true;
  const DialogueBubble* bubble = run_->BubbleNow();
  if (bubble && bubble->IsReadable()) {
    unreadableSince_ = -1;
    return false;
  }
  const double now = Clock::RealTime();
  if (unreadableSince_ < 0) unreadableSince_ = now;
  // Somebody who walks past for a moment doesn't bring up the subtitle. Unreadable since 10.0
  // gives no at 10.2 and yes at 10.5. One that is there stays until the bubble can be read, and
  // then goes at once.
  const bool isLong = now - unreadableSince_ >= UnreadableFor;
  wasSubtitle_ |= isLong;
  return subtitle_ || isLong || (wasSubtitle_ && TalkView::Face());  // the view is too close for a bubble, then
}

void DialogueHud::ShowHistory() {
  const size_t count = run_ ? run_->History().size() : 0;
  // The last entry stands for the whole list: as long as it is the same, the open panel needn't be
  // built again.
  const DialogueRun::Shown last = count ? run_->History().back() : nullptr;
  std::optional<Vector2> place;  // of somebody who reads further up
  if (historyPanel_ && (!historyOpen_ || historyLast_ != last)) {
    const auto* old = historyPanel_->Below<ScrollView>();
    // A vertical position of 0 is the lower end. Only somebody who has scrolled up from there gets
    // the place back; the others are taken to the newest line.
    if (old && old->Overflow().y > 0 && old->position().y > 0.01f) place = old->content()->anchoredPosition();
    DestroyNow(*historyPanel_);
    historyPanel_ = nullptr;
  }
  if (!historyOpen_ || historyPanel_ || !count) return;
  historyLast_ = last;
  float longest = 420;
  Node* body = lines_.Get();
  if (body) {
    // In a headset the history stands on the panel of the words, as its first child, and so above
    // them.
    historyPanel_ = CreatorUI::Card(*body, "History", ColorRole::Surface, 16, 18, 10).node();
    historyPanel_->SetIndex(0);
    body = historyPanel_.Get();
  } else {
    UI::ScreenCard& card = ScreenPlaces::Add(ScreenPlace::RightAlone, "DialogueHistory").FillWidth();
    historyPanel_ = card.node();
    body = &card.body();
    constexpr float MapAndTitle = 410;  // in a small window, it still fits below the map
    const float high = Canvas::Of(card)->Root().node().Get<Box>()->height();
    // With 800 units of height there are 390 left for the list; from 830 on it gets the full 420.
    if (!DeviceManager::IsMobile()) longest = std::min(longest, high - MapAndTitle);
  }
  CreatorUI::Label(*body, "dialogues.play.history.title", TextRole::BodyStrong);
  const CreatorUI::List list = CreatorUI::Scroll(*body, "Lines");
  // Counts about 62 units for an entry: three make 216, and seven would make 464 and are cut to
  // 420, from where one scrolls.
  Factory::Size(list.view, -1, std::min(62 * static_cast<float>(count) + 30, longest), 1);
  for (const DialogueRun::Shown& shown : run_->History()) {
    Box& entry = CreatorUI::Column(list.content, "Line", 2);
    ::Label& who = Factory::Text(entry, "Who", TextRole::Overline, "", shown->who);
    who.SetTags(false).SetUpperCase(true);
    who.node().Get<UI::QueltThemedText>()->manageColor = false;
    who.SetColor(shown->light);
    Factory::Text(entry, "Words", TextRole::BodySmall, "", shown->words).SetTags(false).SetWrap(true);
  }
  if (place) return PageRefill::ScrollBack(list.view, *place);
  // The lower end is known only after the new entries have been laid out, so this must come before
  // scrolling.
  Layout::Update();
  list.view.SetPosition({0, 0});
}

// ---- walking away

void DialogueHud::WatchDistance() {
  const bool paused = run_->State() == Phase::Paused;
  const QueltCharacter* anchor = run_->Anchor();
  // There is nobody left to walk back to, so the paused talk ends instead of waiting for good.
  if (paused && (!anchor || !anchor->Shown())) return run_->Stop();
  const std::optional<Vector3> feet = MyFeet();
  if (!anchor || !feet) return;
  const Vector3 way = anchor->node().position() - *feet;
  // With a pauseDistance of 4, the talk pauses beyond 4 metres and goes on at 3.5 or nearer, so it
  // doesn't flicker for somebody at the edge. A setting of 1 counts as 1.5. Height is left out of
  // the distance.
  const float distance = AlongGround(way).Length(), most = std::max(run_->Def->settings.pauseDistance, LeastDistance);
  if (!paused && distance > most) run_->Pause();
  if (paused && distance <= most - ComesBack) run_->Resume();
}

void DialogueHud::ShowPause() {
  const QueltCharacter* anchor = run_ && run_->State() == Phase::Paused ? run_->Anchor() : nullptr;
  // Called in any state: a light goes when the talk isn't paused, or when it stands on another
  // character than the one now waiting.
  if (light_ && (!anchor || light_->Target() != &anchor->node())) {
    Destroy(light_->node());
    light_ = nullptr;
  }
  if (!anchor) return QueltStandingNotice::Lower(PauseNotice);
  if (!light_) light_ = QueltFocusHighlight::Show(anchor->node());
  // Holds its own copy of the name, so it doesn't touch the character when it is called, and looks
  // up the text each time.
  const auto say = [name = anchor->Name()] {
    return QueltStandingNotice::Words{QueltLoc::Get("dialogues.play.paused", {name}),
                                      QueltLoc::Get("dialogues.play.paused.back")};
  };
  UI::PlayNotice::Raise(PauseNotice, WalkerIcon, say, ColorRole::Accent);
  // The character is looked up at the press and not kept from now, since the talk may have ended
  // or changed by then.
  QueltStandingNotice::Press(PauseNotice, {this, [this] {
                                             const QueltCharacter* waits = run_ ? run_->Anchor() : nullptr;
                                             if (waits) GoBeside(waits->node());
                                           }});
}

// ---- what the person does

// Words that still come are shown at once; then there is a moment to read them.
void DialogueHud::Next() {
  if (!run_ || !view_) return;
  if (view_->IsTyping() && continueAt_ < 0) {
    view_->TypeAll();
    continueAt_ = Clock::RealTime() + ReadPause;
    return;
  }
  // A second press during the pause for reading comes here and goes on at once. Clearing the time
  // keeps OnFrame from continuing yet again and skipping a line.
  continueAt_ = -1;
  run_->Continue();
}

Task<> DialogueHud::AskToLeave() {
  // While the question is open, the talk may end and another begin. The answer then counts only if
  // the run asked about is still the one shown.
  const Ref<DialogueRun> asked = run_;
  const UI::Answer answer = co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("dialogues.play.leave.title"),
                                                          .message = QueltLoc::Get("dialogues.play.leave.body"),
                                                          .confirm = QueltLoc::Get("dialogues.play.leave.confirm"),
                                                          .cancel = QueltLoc::Get("common.cancel"),
                                                          .destructive = true});
  if (answer == UI::Answer::Yes && asked && asked == run_) asked->Stop();
}

void DialogueHud::HearKeys() {
  const bool free = Keyboard::Present() && !Editing::EditTypingFocus::Active() && !IsCovered() &&
                    !UI::QueltPopup::IsOpen() && !UI::QueltPrompt::IsOpen() && !QueltContextMenu::IsOpen();
  const Phase state = run_->State();
  if (!free || state == Phase::Paused || state == Phase::Ended) return;
  if (state == Phase::Choosing) {
    const auto& offered = run_->Offered();
    // Keys 1 to 9 stand for the replies in the order offered, so 1 picks the one at index 0. A
    // tenth reply has no key.
    for (int i = 0; i < std::min(static_cast<int>(offered.size()), 9); ++i) {
      const auto digit = static_cast<Key>(static_cast<int>(Key::Digit1) + i);
      const auto pad = static_cast<Key>(static_cast<int>(Key::Pad1) + i);
      if (!Keyboard::WentDown(digit) && !Keyboard::WentDown(pad)) continue;
      // Both keys are taken, whichever was pressed, so that nobody else acts on the same press.
      Keyboard::Take(digit);
      Keyboard::Take(pad);
      return run_->Pick(offered[static_cast<size_t>(i)]->id);
    }
  }
  QueltKeyClaims::ListenSpace();
  for (const Key key : {Key::Space, Key::E, Key::Enter, Key::PadEnter}) {
    // E counts only in a talk with a character outside of editing; otherwise it is left untaken
    // for others.
    if (!Keyboard::WentDown(key) || (key == Key::E && !HasUseKey())) continue;
    if ((key == Key::Enter || key == Key::PadEnter) && EventSystem::Selected()) continue;  // a button has it
    if (key == Key::Space) QueltKeyClaims::UsedSpace();
    Keyboard::Take(key);
    return Next();
  }
}

// ---- in a headset

void DialogueHud::OnLateFrame() {
  if (run_ && lines_) PlacePanels();
}

// The spoken words follow the gaze. While replies stand below them, both stay until the wearer has turned or gone
// away: one couldn't press buttons that move with the eyes.
void DialogueHud::PlacePanels() {
  constexpr float Away = 1.3f, Below = 0.3f, Lowest = 0.75f, Gap = 0.02f, Moved = 0.5f, TurnedAway = 50;  // degrees
  const Node* eye = QueltViewer::Eye();
  if (!eye) return;
  const Vector3 from = eye->position(), gaze = HeadingOf(eye->rotation());
  // comes is true just in the first frame with replies: offers_ still holds the state of the frame
  // before.
  const bool offers = replies_->shown(), comes = !std::exchange(offers_, offers);
  // The cosine falls as the gaze turns away, so below that of 50 degrees the wearer has turned
  // further than that. Without replies, the direction is renewed in each frame.
  if (!offers || comes || Dot(gaze, ahead_) < std::cos(TurnedAway * ToRadians) || Distance(from, seenFrom_) > Moved) {
    ahead_ = gaze;
    seenFrom_ = from;
  }
  const auto place = [&](Node& panel, float height, bool now) {
    if (!panel.shown()) return;
    const Vector3 target = seenFrom_ + ahead_ * Away + Up * height;
    // A panel jumps to its place when replies appear or while it still lies at the origin, where
    // new ones start. Otherwise it glides: a frame of 0.02 seconds covers 8% of the way.
    const float share = now || panel.position().Length() < 1e-5f ? 1 : Clamp01(Clock::Delta() * 4);
    panel.SetPosition(Lerp(panel.position(), target, share));
    panel.SetRotation(Quaternion::Looking(offers ? ahead_ : panel.position() - from));  // both in one plane
  };
  if (!offers) return place(*lines_, -Below, false);
  // The height of the card and not of its panel, so that few replies leave no hole below the
  // words. 500 units make 0.6 metres.
  const float replies = replies_->Child("Card")->Get<Box>()->height() * PanelUnit;
  place(*replies_, replies / 2 - Lowest, comes);
  // Stacked from below: the replies have their foot 0.75 metres under the eyes, and the words
  // start 2 centimetres above them. With replies 0.6 high, their middle is at -0.45 and their top
  // at -0.15; the panel of the words, 0.72 high, has its middle at 0.23 and its foot at -0.13.
  place(*lines_, replies - Lowest + Gap + lines_->Get<Box>()->height() / 2 * PanelUnit, comes);
}

}  // namespace Quelt::Creator
