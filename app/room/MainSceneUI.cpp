/*
 * Builds the main screen of a room and runs its upper bar: the way home, the way back to the
 * start, the microphone, and the names of space and mode. Build creates the nodes and leaves
 * references to them in the component, which OnStart then fills, hides and connects to events.
 * Clicks go out to the managers, and the microphone's state comes back through an event of its
 * own. Leaving runs through two routines, first for unsaved work and then for the question.
 */
#include "app/room/MainSceneUI.h"

#include "app/backend/session/QueltModeName.h"
#include "app/backend/session/SceneData.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/AwayInTalk.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/InteractionsManager.h"
#include "app/room/LeftMenuManager.h"
#include "app/room/QueltMicIndicator.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/QueltReactionWheel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/QueltToolsPanel.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "base/Text.h"
#include "content/motions/BodyPlans.h"
#include "engine/input/Fingers.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Hud = QueltSharedHud;

namespace {

constexpr char32_t HomeGlyph = 0xE9B2, PlaceGlyph = 0xE55C, MicrophoneGlyph = 0xE029, SilentGlyph = 0xE02B;

// The name of the space tells who comes in where they are. Then it makes way for the room, until the pointer or a
// finger is on its place again, and at once while one reads a sign behind it.
class NamesMakeWay final : public Component {
 public:
  // Without this, until_ would still be 0 and the names could vanish in the first frame.
  void OnStart() override { StayFor(Arriving); }
  void OnLateFrame() override {
    Node& names = *node().Child("Names");
    // Measured only while the names are up. Afterwards area_ keeps the place where they stood, and
    // both pointing and reading are still checked against it.
    if (shown_ && names.active()) area_ = PixelArea(names, names.Get<Box>()->rect());
    behind_.HaveChanged(area_);
    // While words behind are being read, AreWanted() isn't called, so pointing at the bar doesn't
    // extend the time either.
    const bool shown = !behind_.AreRead() && AreWanted();
    // The exchange stores the new state and yields the old one, so a fade starts on a change and
    // not in each frame.
    if (std::exchange(shown_, shown) == shown) return;
    node().Child("Divider")->SetActive(shown);
    // The wider padding belongs to the names: without them its second value falls from 18 to 8,
    // the same as the first.
    node().Get<RowLayout>()->SetPadding(shown ? AroundNames : AroundButtons);
    Group* group = &names.Need<Group>();
    if (!shown) return (void)QueltMotion::FadeOut(group, true);
    // The node may be inactive after an earlier fade out, and then a fade in would not be seen.
    names.SetActive(true);
    QueltMotion::FadeIn(group);
  }
  static constexpr Padding AroundNames{8, 18, 6, 6}, AroundButtons{8, 8, 6, 6};

 private:
  static constexpr double Arriving = 8, AfterUse = 3;  // seconds

  // Only ever moves the end further away: with 6 seconds left, a call for 3 changes nothing, while
  // one for 8 makes it 8 from now.
  void StayFor(double seconds) { until_ = std::max(until_, Clock::RealTime() + seconds); }
  bool IsPointedAt() const {
    const Rect bar = PixelArea(node(), node().Get<Box>()->rect());
    // The old place of the names counts beside the bar, because the bar is narrower once they are
    // gone and may no longer reach it.
    const auto isThere = [&](Vector2 pixel) { return bar.Contains(pixel) || area_.Contains(pixel); };
    return (QueltScreen::HasHoverPointer() && isThere(QueltScreen::PointerPosition())) ||
           std::ranges::any_of(Fingers::All(), [&](const Finger& finger) { return isThere(finger.position); });
  }
  bool AreWanted() {
    // Comes before the timers: when the hud makes way, the names go even with time left, unless
    // somebody points at them or they are pointed out.
    if ((*Hud::MakesWay)() && !IsPointedAt() && !(*FaintFrame::IsPointedOut)()) return false;
    // Renewed in each frame under the cover, so the eight seconds begin when it lifts.
    if (*QueltLoadingCover::IsShowing) StayFor(Arriving);
    // Renewed likewise, so the names linger for three seconds after editing or pointing ends.
    if (EditMode::IsOn() || IsPointedAt()) StayFor(AfterUse);
    return Clock::RealTime() < until_ || (*FaintFrame::IsPointedOut)();
  }

  WordsBehind behind_;
  Rect area_;  // in pixels, as it was last
  bool shown_ = true;
  double until_ = 0;
};

}  // namespace

void MainSceneUI::Build(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  MainSceneUI& screen = root.Add<MainSceneUI>();
  Image& bar = Factory::Panel(root, "UpperMenu", ColorRole::Background, 16);
  bar.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({300, Hud::Height});
  Hud::PutInCorner(bar.box(), Hud::Top);
  bar.node().SetLocalScale(One * Hud::Growth());
  Factory::Row(bar.node(), 6, NamesMakeWay::AroundNames);
  bar.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  screen.upperMenu = bar.node().Add<Group>();
  OverRoom::Add(bar.box(), OverRoom::Bar);
  Hud& hud = Hud::Build(root);
  auto button = [&](Node& in, std::string name, char32_t glyph, std::string_view tip,
                    void (MainSceneUI::*press)()) -> QueltButton& {
    QueltButton& made = Factory::IconButton(in, std::move(name), glyph, tip);
    made.clicked.Listen(&screen, press);
    return made;
  };
  BarWord::AddToTop(button(bar, "Home", HomeGlyph, "scene.home.tip", &MainSceneUI::OnClickLeaveRoom),
                    "scene.home.word");
  BarWord::AddToTop(button(bar, "Place", PlaceGlyph, "scene.place.tip", &MainSceneUI::OnClickResetPosition),
                    "scene.place.word");
  Node& top = hud.Panel(Hud::Bar::Top);
  // Two buttons share one press. This one shows while the voice is on and offers to turn it off,
  // the next one the reverse; changeMicStatus() swaps them.
  QueltButton& speaks = button(top, "MicMute", MicrophoneGlyph, "scene.micOff.tip", &MainSceneUI::OnClickMicrophone);
  QueltButton& silent = button(top, "MicUnmute", SilentGlyph, "scene.micOn.tip", &MainSceneUI::OnClickMicrophone);
  BarWord::AddToTop(speaks, "scene.micOff.word", true);
  BarWord::AddToTop(silent, "scene.micOn.word", true);
  QueltMicIndicator::Build(speaks, silent);
  for (QueltButton* microphone : {&speaks, &silent}) microphone->node().Add<StaysInTalk>();
  screen.micMute = speaks.node();
  screen.micUnmute = silent.node();
  Factory::Size(Factory::Divider(bar.node(), "Divider", true).node(), 1, 28);
  Node& names = Factory::Rect(bar.node(), "Names");
  Factory::Column(names, 0, {8, 0, 0, 0}, Align::MiddleLeft);
  Label& scene = Factory::Text(names, "Scene", TextRole::BodyStrong);
  scene.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  names.Need<LayoutSize>();
  screen.sceneName = scene;
  screen.modeName = Factory::Text(names, "Mode", TextRole::Caption);
  screen.modeName->node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);  // the plate is faint

  // On a headset OnStart makes the whole bar invisible, so there is nothing to make way.
  if (!DeviceManager::IsHeadset()) bar.node().Add<NamesMakeWay>();

  QueltSoloBadge::Build(bar);

  screen.leftMenu = hud.Panel(Hud::Bar::Rail).node();
  LeftMenuManager::Build(*screen.leftMenu);
  QueltToolsPanel::Build(root);
  root.Add<QueltOnePanel>();
  InteractionSaver& reactions = root.Add<InteractionSaver>([](InteractionSaver& saver) {
    saver.SavedAnimationList = {{BodyPlans::Wave, "Wave", "waving_hand"},
                                {BodyPlans::Clap, "Clap", "sign_language"},
                                {BodyPlans::ThumbsUp, "Thumbs up", "thumb_up"},
                                {BodyPlans::Think, "Think", "psychology"}};
  });
  // Built from the list filled just above, so the saver has to come first. InteractionsManager
  // takes the wheel from here when it starts and has none yet.
  screen.reactions = QueltReactionWheel::Build(root, reactions.SavedAnimationList).node();
  ViewImageOnClickManager::Make(root);
}

void MainSceneUI::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void MainSceneUI::OnStart() {
  // Both stay hidden until a recorder is found; without one, neither button would do anything.
  micMute->SetActive(false);
  micUnmute->SetActive(false);
  if (DeviceManager::IsHeadset()) {  // the wrist has it
    // Done by alpha and hits and not by switching the node off, since enableAllUI() sets that
    // state itself and would bring the bar back.
    upperMenu->SetAlpha(0);
    upperMenu->SetBlocksHits(false);
  }
  if (PhotonRecorderManager* recorder = PhotonRecorderManager::Instance.Get()) {
    recorder->changed.Listen(this, &MainSceneUI::changeMicStatus);
    // Called once by hand, as the event tells only of later changes.
    changeMicStatus();
  }
  SceneData* chosen = SceneData::instance.Get();
  // ShowNames() uses the scene data without a check, so without it the names are neither written
  // nor tied to the language.
  if (!chosen) return;
  ShowNames();
  QueltLoc::Changed().Listen(this, &MainSceneUI::ShowNames);
}

void MainSceneUI::ShowNames() {
  const SceneData& here = *SceneData::instance.Get();
  std::string name = here.sceneName.empty() ? here.tpName : here.sceneName;
  if (here.spaceApiId > 0) name = QueltDefaultNames::Show(name);
  // A name of 40 characters stays whole; one of 41 is cut to 39 and gets the ellipsis, which makes
  // 40 again.
  sceneName->SetText(Text::Length(name) > 40 ? Text::Cut(name, 39) + "…" : name);
  // Whoever edits reads that above the bar of tools, where phones have no room for it.
  const bool editing = EditMode::IsOn();
  modeName->SetText(!editing                    ? QueltModeName::Describe(here.modeName)
                    : DeviceManager::IsMobile() ? QueltLoc::Get("edit.mode")
                                                : "");
  // An empty line is switched off so that it takes no room below the name.
  modeName->node().SetActive(!modeName->text().empty());
}

// Shows or hides the bar and the shared hud together, and closes the wheel in both cases. The two
// flags say whether walking and turning follow `show`; where a flag is false, that ability stays
// as it is. The analogs follow only if both are set, since they are switched as a whole.
void MainSceneUI::enableAllUI(bool show, bool controlMovement, bool controlRotation) {
  upperMenu->node().SetActive(show);
  QueltSharedHud::Current->Show(show);
  if (InteractionsManager* mine = InteractionsManager::Mine()) mine->clearInteractions();
  PlayerMovement* player = PlayerMovement::Instance();
  if (player && controlMovement) player->canMove = show;
  if (player && controlRotation) player->canRotate = show;
  PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get();
  if (controls && controlMovement && controlRotation) controls->enableAllAnalogs(show);
}

void MainSceneUI::enableRotation() {
  if (PlayerMovement* player = PlayerMovement::Instance()) player->canRotate = true;
}

void MainSceneUI::OnClickResetPosition() {
  SpawnManager* spawner = SpawnManager::Instance.Get();
  PlayerMovement* player = PlayerMovement::Instance();
  // Whoever is held by a script stays where they are. Only the position of the spawn point is
  // handed on, not its rotation.
  if (spawner && player && !*PlayerMovement::heldByScript) player->changeMyPosition(spawner->spawnPosition.position);
}

// ---- the microphone

void MainSceneUI::OnClickMicrophone() {
  // The buttons aren't swapped here but in changeMicStatus(), so a request that a moderator's mute
  // turns down leaves them as they were.
  if (PhotonRecorderManager* recorder = PhotonRecorderManager::Instance.Get()) recorder->SwitchSoundStatus();
}

void MainSceneUI::changeMicStatus() {
  PhotonRecorderManager* recorder = PhotonRecorderManager::Instance.Get();
  bool on = recorder && recorder->GetVoiceStatus();
  micMute->SetActive(on);
  // With a recorder exactly one of the two shows, and without one neither does.
  micUnmute->SetActive(recorder && !on);
}

// ---- leaving

Routine MainSceneUI::SaveThenAsk() {
  // If the work may not be left, the routine ends here, before the bar or the controls have been
  // touched.
  if (co_await UnsavedWork::MayGo()) Run(AskLeave());
}

// Takes away the bar, the analogs and movement before it asks. What is taken here has to be given
// back in CancelLeaveRoom(), so the two must be changed together.
Routine MainSceneUI::AskLeave() {
  enableUpperMenu(false);
  if (PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get()) controls->hideAnalogs();
  QueltMoveLock::Hold(this);  // nobody walks on behind the question
  const Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("scene.leaveRoom.title"),
                                                  .message = QueltLoc::Get("scene.leaveRoom.body"),
                                                  .confirm = QueltLoc::Get("scene.leaveRoom.confirm"),
                                                  .cancel = QueltLoc::Get("common.stay")});
  if (answer == Answer::Yes) {
    // Nothing is given back on this path, as the home scene is loaded next.
    LeaveRoom();
    co_return;
  }
  // Any answer other than Yes counts as staying, and the controls wait until no question is open.
  co_await QueltPopup::Free();  // something more urgent may have taken its place
  CancelLeaveRoom();
}

void MainSceneUI::CancelLeaveRoom() {
  if (PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get()) controls->returnAnalogsToOriginalStatus();
  // Dropped in the name of the same object that took the hold in AskLeave().
  QueltMoveLock::Drop(this);
  enableUpperMenu(true);
}

void MainSceneUI::LeaveRoom() { VirtualWorldManager::LeaveRoomAndLoadHomeScene(); }
