/*
 * Makes the burner, the thermocycler and the protocol board answer to a click. Offer puts a prompt
 * on a node, usable with empty hands, and each of the three hangs its own action on Interacted.
 * The thermocycler also gets a window component: its buttons call the machine directly, the
 * machine reports through Changed, and Draw asks it for its state afresh, so the window keeps no
 * copy. Progress is read each frame instead, while the machine runs.
 */
#include "app/worlds/practical/BenchMachines.h"

#include "app/interface/kit/ProgressBar.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/MicInWindow.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "base/Text.h"
#include "engine/interface/canvas/Canvas.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

QueltInteractable& Offer(Node& node, std::string_view key, std::string_view icon, float height) {
  return node.Add<QueltInteractable>([&](QueltInteractable& made) {
    made.SetPrompt(key, icon);
    made.height = height;
    made.useWithOf = Action<std::string&>([](std::string& word) { word = QueltInteractable::UseClick; });
    // With full hands a click says where the thing goes.
    made.available = Action<bool&>([](bool& may) { may = !SDK_ObjectControl::AnyHeld(); });
  });
}

// The screen of the thermocycler and its buttons, large enough to read.
class CyclerWindow final : public Component {
 public:
  static constexpr float Width = 460, Margin = 14, ForArrows = 54;
  // This gives 460 - 48 - 54 = 358 by 176, and within the margins 330 by 148 for the words.
  static constexpr Vector2 Screen{Width - 48 - ForArrows, 176};
  Ref<SDK_Chimie_Thermocycleur> cycler;

  void Open() {
    window_ = CreatorUI::MakeModal("ThermocyclerWindow", "practical.name.Thermocycleur", Width);
    PlayPaper::Under(*window_);
    window_->Closing.Listen(this, &CyclerWindow::Close);
    Node& body = *window_->body;
    Box& front = CreatorUI::Row(body, "Front", 10);
    Image& plate = Factory::Panel(front, "Screen", ColorRole::SurfaceSunken, 12);
    Factory::Size(plate, Screen.x, Screen.y);
    Factory::FillWidth(plate);
    words_ = Ref<Label>(Factory::Text(plate, "Words", TextRole::Body));
    Factory::Stretch(words_->box(), Margin);
    done_ = Quelt::UI::ProgressBar::Add(body, "Done");
    // Beside the screen they move what it shows.
    Box& arrows = CreatorUI::Column(front, "Arrows", 10);
    arrows_ = arrows.node();
    CreatorUI::IconButton(arrows, "Up", "arrow_upward", "practical.cycler.up",
                          {cycler.Get(), &SDK_Chimie_Thermocycleur::DecrementeSelect}, ControlSize::Medium,
                          ButtonVariant::Secondary);
    CreatorUI::IconButton(arrows, "Down", "arrow_downward", "practical.cycler.down",
                          {cycler.Get(), &SDK_Chimie_Thermocycleur::IncrementeSelect}, ControlSize::Medium,
                          ButtonVariant::Secondary);
    Box& row = CreatorUI::Row(body, "Buttons", 8, 48);
    back_ = CreatorUI::Button(row, "practical.cycler.back", ButtonVariant::Ghost, "arrow_back",
                              {cycler.Get(), &SDK_Chimie_Thermocycleur::DecrementeEtape});
    next_ = CreatorUI::Button(row, "practical.cycler.next", ButtonVariant::Ghost, "",
                              {cycler.Get(), &SDK_Chimie_Thermocycleur::IncrementeEtape});
    CreatorUI::Spring(row);
    start_ = CreatorUI::Button(row, "practical.cycler.start", ButtonVariant::Primary, "play_arrow",
                               {cycler.Get(), &SDK_Chimie_Thermocycleur::ActivateThermo});
    watch_ = CreatorUI::Button(row, "practical.cycler.watch", ButtonVariant::Primary, "arrow_back",
                               {this, &CyclerWindow::Close});
    window_->Show(true);
    if (DeviceManager::IsDesktop()) StandAside();
    Draw();
  }
  void Draw() {
    // Changed is listened to from the beginning, so this may also run before a window was ever
    // opened, when there is no label to fill.
    if (!words_) return;
    // While it runs, there is nothing to choose: one goes back to the bench.
    const bool runs = cycler->activate();
    const auto state = cycler->EtatActuel();
    start_->node().SetActive(!runs);
    watch_->node().SetActive(runs);
    done_->node().SetActive(runs);
    // While idle, SelectionEtape shows the arrows and next but no back, and ValidationEtape shows
    // back without the other two. Start is there in each idle state.
    arrows_->SetActive(!runs && state != SDK_Chimie_Thermocycleur::ValidationEtape);
    back_->node().SetActive(!runs && state != SDK_Chimie_Thermocycleur::SelectionEtape);
    next_->node().SetActive(!runs && state != SDK_Chimie_Thermocycleur::ValidationEtape);
    // The callback lets the cycler test a text: it writes it into the real label and tells whether
    // it fits 330 by 148. Afterwards the label may hold such a test, so the returned text has to
    // be set over it.
    words_->SetText(cycler->Screen([this](const std::string& text) {
      words_->SetText(text);
      return words_->Preferred(Screen.x - 2 * Margin).y <= Screen.y - 2 * Margin;
    }));
    if (runs) words_->SetText(Text::Trim(words_->text()));
    // While it runs, the screen shrinks to its text: words 40 high make it 40 + 28 = 68. Otherwise
    // it keeps its 176, whatever it says.
    const float running = words_->Preferred(Screen.x - 2 * Margin).y + 2 * Margin;
    Factory::Size(*words_->node().parent(), Screen.x, runs ? running : Screen.y, 1);
  }
  // Letting go of the Own ends the window. This component stays on the machine and can open
  // another.
  void Close() { window_ = nullptr; }
  void OnFrame() override {
    if (done_ && cycler->activate()) done_->Set(cycler->Done());
  }

 private:
  // Above the machine: the board with the steps, and the bench, stay in sight.
  void StandAside() {
    constexpr Vector2 Corner{-24, -108};  // below the bar
    Box& card = *window_->card;
    window_->KeepRoomInSight();
    MicInWindow::Show(window_->canvas->node(), false);  // it is in the bar
    Tween::StopAll(card);                               // it would come in to the middle
    // Anchor and pivot are both the upper right corner, so the card's own corner lands 24 to the
    // left and 108 below, whatever size the card has.
    card.SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition(Corner);
    card.node().Get<Quelt::UI::QueltAppear>()->Play();
  }

  Own<CreatorModal> window_;
  Ref<Label> words_;
  Ref<Node> arrows_;
  Ref<QueltButton> back_, next_, start_, watch_;
  Ref<Quelt::UI::ProgressBar> done_;
};

}  // namespace

void BenchMachines::LightOnUse(SDK_Chimie_BecBusen& burner) {
  // The burner is asked at each click whether it burns, so the toggle stays right when something
  // else lights it or puts it out.
  Offer(burner, "practical.burner", "local_fire_department", 0.3f).Interacted.Listen(&burner, [&burner] {
    if (burner.activate())
      burner.DesactivateBecBusen();
    else
      burner.ActivateBecBusen();
  });
}

void BenchMachines::OpenOnUse(SDK_Chimie_Thermocycleur& cycler) {
  auto& window = cycler.node().Add<CyclerWindow>([&](CyclerWindow& made) { made.cycler = cycler; });
  cycler.Changed.Listen(&window, &CyclerWindow::Draw);
  Offer(cycler, "practical.cycler.use", "science", 0.3f).Interacted.Listen(&window, &CyclerWindow::Open);
}

void BenchMachines::TurnPageOnUse(ProtocolBoard& board) {
  QueltInteractable& use = Offer(*board.node().parent(), "practical.page", "menu_book", -0.4f);
  use.highlight = false;
  // This replaces the condition that Offer set, so the check for empty hands has to be repeated. A
  // hidden board or a single page offers nothing to turn.
  use.available = {&board, [&board](bool& may) {
                     const bool shown = board.node().Get<Canvas>()->enabled();
                     may = shown && board.pages() > 1 && !SDK_ObjectControl::AnyHeld();
                   }};
  use.Interacted.Listen(&board, [&board] { board.TurnPage(1); });
}
