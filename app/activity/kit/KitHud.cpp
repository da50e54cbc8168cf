// The ways to the kit's window.
#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/clues/KitTools.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/kit/KitCalculator.h"
#include "app/activity/kit/KitDocuments.h"
#include "app/activity/kit/KitFinder.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/people/moving/QueltInput.h"
#include "app/room/QueltSharedHud.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using UI::QueltSharedHud;

namespace {

// The same name is given to the rail tool in AddHud and sought by KitHud::OnFrame, so both must
// use this constant.
constexpr const char* ButtonName = "Kit";

PerRun<bool> canOpen;  // as it was a moment ago: the button asks in each frame
// The connection is asked directly, so the button goes at once when the line drops; the rest of
// the answer may be up to about 0.3 seconds old.
bool Offered() { return QueltCreatorNet::Online() && *canOpen; }

// Unlike KitWindow::Toggle, this opens on the documents when there are some. Without them no tab
// is named.
void ToggleOnDocuments() {
  if (KitWindow::IsOpen()) return KitWindow::Close();
  KitWindow::Open(KitWindow::HasDocuments() ? KitWindow::Documents : "");
}

// A free function, so that LendPage can make an equal Action from its address in a later call and
// recognise its own.
void KeepPage(const std::string& document, int page) {
  QueltKit::Pin({.kind = NotePin::Doc,
                 .reference = document,
                 .page = page,
                 .title = QueltDocs::NameOf(document) + "  ·  " + QueltLoc::Get("kit.pin.page", {page})});
}

class KitHud final : public Component {
 public:
  // Keys are read in each frame, since a press would be missed by a slower look. What follows the
  // time check runs about three times a second, which is enough for rights and labels that seldom
  // change.
  void OnFrame() override {
    ReadKeys();
    KitDocuments::Watch();
    if (Clock::RealTime() < nextLook_) return;
    nextLook_ = Clock::RealTime() + 0.3;
    *canOpen = KitWindow::CanOpen();
    // A window that was rightly opened must not stay when the right to it ends, such as by a
    // change of settings during play.
    if (KitWindow::IsOpen() && !*canOpen) KitWindow::Close();
    LendPage();
    // The key's name is written into the tip again and again, since KeyName depends on the
    // keyboard in use. The button may be absent, and then there is nothing to do.
    if (Node* button = QueltSharedHud::Find(QueltSharedHud::Bar::Rail, ButtonName)) {
      if (auto* tip = button->Get<UI::QueltTooltipTarget>()) tip->SetKey("kit.button.tip", {KitParts::KeyName()});
    }
  }

 private:
  // A "k" typed into a text or while a finder is open must not toggle the window. CanOpen is asked
  // afresh here and not taken from the kept answer; it comes after the test of the press, so it
  // costs nothing in most frames.
  static void ReadKeys() {
    if (KitFinder::AnyOpen() || Editing::EditTypingFocus::Active()) return;
    if (DeviceManager::IsHeadset()) {
      if (QueltInput::ControllerPressed(QueltHand::Left, QueltControllerButton::Secondary) && KitWindow::CanOpen() &&
          !QueltInfoInput::Aiming())
        ToggleOnDocuments();
    } else if (!DeviceManager::IsMobile() && Keyboard::WentDown("k", Key::K) && KitWindow::CanOpen()) {
      KitWindow::Toggle();
    }
  }
  // DocReader::Keep has room for one handler. Ours goes in only while the place is empty and is
  // taken out only if it is still ours, so a handler of some other feature is left alone. It is
  // withdrawn when the notebook tool goes or edit mode begins.
  static void LendPage() {
    const Action<const std::string&, int> keep(&KeepPage);
    const bool may = QueltKit::HasTool(KitSettings::Notebook) && !EditMode::IsOn();
    if (may && !*DocReader::Keep) DocReader::Keep = keep;
    if (!may && *DocReader::Keep == keep) DocReader::Keep = Action<const std::string&, int>();
  }
  double nextLook_ = 0;
};

}  // namespace

// Falls back twice: to Key::K if no key prints a "k", and to the plain letter if the key has no
// label. So the tip never shows an empty name.
std::string KitParts::KeyName() {
  const Key key = Keyboard::Printing("k");
  const std::string label = Keyboard::Label(key == Key::None ? Key::K : key);
  return label.empty() ? "K" : label;
}

void KitParts::AddHud() {
  // Open windows of the kit close with the room.
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>([](bool in) {
    // Entering a room closes nothing; only leaving does.
    if (in) return;
    KitFinder::CloseAny();
    KitCalculator::Close();
    KitWindow::Close();
  }));
  Scenes::Kept().Add("QueltKitHud").Add<KitHud>();
  // The rail button and the one on the wrist act differently: the first toggles the window as it
  // is, the second goes by ToggleOnDocuments, and its face changes to match. In a headset the rail
  // button is hidden.
  RoomTools::Add({.id = ButtonName,
                  .group = RoomTool::Group::Rail,
                  .order = 1,  // after what every scene has
                  .icon = "description",
                  .tip = "kit.button.tip",
                  .press = &KitWindow::Toggle,
                  .shown = [] { return Offered() && !DeviceManager::IsHeadset(); },
                  .lit = [] { return KitWindow::IsOpen(); },
                  .inPlay = true,
                  .wrist = {.row = RoomTool::OnWrist::Row::Talk,
                            .label = "kit.tab.notebook",
                            .shown = &Offered,
                            .press = &ToggleOnDocuments,
                            .face = [] {
                              return KitWindow::HasDocuments() ? RoomTool::Face{"folder_open", "kit.tab.documents"}
                                                               : RoomTool::Face{"description", "kit.tab.notebook"};
                            }}});
  // CanOpen is asked when the quiz announces its row. If it says no, the row simply gets no
  // button.
  QuizPlayer::ToolRow->Listen(Action<QuizAttempt&, Node&>([](QuizAttempt&, Node& row) {
    if (!KitWindow::CanOpen()) return;
    QueltButton& button =
        CreatorUI::Button(row, "quiz.play.tablet", ButtonVariant::Ghost, "description",
                          Action<>([] { KitWindow::Open(); }), ControlSize::Small, "quiz.play.tablet.tip");
    button.node().name = "Tablet";
    UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Shared);  // no plate: the question comes first
  }));
  // For windows of features that come before the kit.
  KitTools::Has->Add([](const std::string& tool) { return QueltKit::HasTool(tool); });
  // The calculator has a window of its own, which is laid over the one already open. Other tools
  // are handed to KitWindow by name.
  KitTools::OpenBeside->Listen(Action<const std::string&>([](const std::string& tool) {
    tool == KitSettings::Calculator ? KitCalculator::OpenOverWindow() : KitWindow::UseTool(tool);
  }));
}

}  // namespace Quelt::Creator
