#include "app/lab/glass/LabPour.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/HoldPress.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabWear.h"
#include "app/making/editing/EditSession.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using namespace Creator;
using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr float WalkedAway = 5;       // metres
constexpr double LeastPoured = 1e-6;  // mL

// Parts of a tube stand behind the rails of its rack: whoever clicks there means the tube.
LabContainer* TubeInRack(const LabObject& rack) {
  constexpr float Reach = 0.11f;  // metres: half of a rack
  const Camera* camera = QueltViewer::Camera();
  if (rack.kind != "rack" || !camera) return nullptr;
  const auto away = [&](const LabContainer& glass) {
    const Vector3 seen = camera->ToScreen((glass.node().position() + glass.Mouth()) / 2);
    return (Vector2{seen.x, seen.y} - QueltSightGpu::ClickPoint()).Length();
  };
  LabContainer* best = nullptr;
  for (LabContainer* glass : LabContainer::Present()) {
    if (Distance(glass->node().position(), rack.node().position()) > Reach) continue;
    if (!best || away(*glass) < away(*best)) best = glass;
  }
  return best;
}

}  // namespace

LabPour& LabPour::Ensure() {
  if (!instance_) instance_ = Scenes::Kept().Add("QueltLabPour").Add<LabPour>();
  instance_->Wake();
  return *instance_;
}

// ---- choosing the other glass

bool LabPour::Picking() { return instance_ && instance_->waiting_.from; }

void LabPour::Cancel() {
  if (!instance_ || !instance_->waiting_.from) return;
  instance_->waiting_ = {};
  if (!LabCard::Showing()) LabCloseUp::End();
}

void LabPour::Begin(LabObject& source, bool drops) {
  auto* from = source.node().Get<LabContainer>();
  if (!from || (!drops && LabWear::Blocks(LabChem::Corrosive(from->Mix())))) return;
  Ensure().waiting_ = {.from = Ref<LabContainer>(from), .drops = drops};
  if (LabCloseUp::Active()) {  // the other glass may be out of sight, or behind the card
    LabCard::CloseCard();
    LabCloseUp::Around(source);
    const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    if (me) instance_->stood_ = me->node().position();
  }
  QueltToasts::ShowKey("lab.pour.pick", ToastKind::Info);
}

bool LabPour::Pick(LabObject& target) {
  auto* into = target.node().Get<LabContainer>();
  if (Picking() && !into) into = TubeInRack(target);
  if (!Picking() || !into) return false;
  const Chosen chosen = instance_->waiting_;
  if (into == chosen.from) {
    Cancel();
    return false;
  }
  if (!into->Receives()) {
    QueltToasts::ShowKey("lab.toast.noReceive", ToastKind::Warning);
    return true;
  }
  if (!into->Lab().MayUse()) {
    QueltToasts::ShowKey("lab.toast.notAllowed", ToastKind::Warning);
    return true;
  }
  Cancel();
  Show(*chosen.from, *into, chosen.drops);
  return true;
}

// ---- the card while one pours

void LabPour::Show(LabContainer& from, LabContainer& into, bool drops) {
  if (LabCard::Showing() != &from.Lab()) LabCard::Open(from.Lab());
  Ensure().pair_ = {Ref<LabContainer>(from), Ref<LabContainer>(into), drops};
  if (LabCloseUp::Active()) LabCloseUp::Begin(into.Lab());  // there one sees what comes of it
  LabCard::Refresh();
}

bool LabPour::FillCard(Node& content, LabObject& lab) {
  if (!instance_ || !instance_->pair_.from || !instance_->pair_.into) return false;
  if (&instance_->pair_.from->Lab() != &lab) return false;
  instance_->AddPanel(content);
  return true;
}

void LabPour::AddPanel(Node& content) {
  const bool drops = pair_.drops;
  Box& card = CreatorUI::Card(content, "Pour", ColorRole::SurfaceSunken, 14, 14, 10);
  CreatorUI::Label(card, drops ? "lab.pour.dropsInto" : "lab.pour.into", TextRole::BodyStrong, ColorRole::TextPrimary,
                   {pair_.into->Lab().Shown()})
      .SetWrap(true);
  Label& now = CreatorUI::Words(card, "", TextRole::Caption, ColorRole::TextSecondary);
  LabCard::Follow(
      now, [into = pair_.into] { return into ? QueltLoc::Get("lab.pour.now", {into->VolumeWords()}) : std::string(); });
  QueltButton& pour = CreatorUI::Button(card, drops ? "lab.pour.drop" : "lab.pour.hold", ButtonVariant::Primary,
                                        drops ? "water_drop" : "water_full", {}, ControlSize::Large);
  UI::QueltUIFactory::Size(pour, -1, 64, 1);
  pour.node().Add<UI::HoldPress>([this](UI::HoldPress& hold) {
    hold.down = {this, &LabPour::Press};
    hold.up = {this, &LabPour::Release};
  });
  CreatorUI::Hint(card, drops ? "lab.pour.dropHint" : "lab.pour.holdHint").SetWrap(true);
  CreatorUI::Button(card, "lab.pour.done", ButtonVariant::Secondary, "check", {this, &LabPour::Done});
}

void LabPour::Done() {
  Release();
  if (LabCloseUp::Active() && pair_.from) LabCloseUp::Begin(pair_.from->Lab());
  pair_ = {};
  LabCard::Refresh();
}

// ---- the liquid

void LabPour::Press() {
  if (!pair_.from || !pair_.into) return;
  Wake();
  held_ = true;
  buffer_ = 0;
  next_ = Clock::RealTime() + (pair_.drops ? DropEvery : ShareEvery);
  dropped_ = 0;
  if (pair_.drops) Drop();
}

// People who may not pour are told once, however long they hold the button.
void LabPour::Drop() {
  if (pair_.from->DropInto(*pair_.into, ++dropped_ > SlowDrops ? QuickDrops : 1) <= 0) Release();
}

void LabPour::Release() {
  if (!std::exchange(held_, false)) return;
  if (!pair_.drops && buffer_ > LeastPoured && pair_.from && pair_.into) pair_.from->PourInto(*pair_.into, buffer_);
  buffer_ = 0;
}

void LabPour::Flow() {
  if (!pair_.from || !pair_.into) return Release();
  const double now = Clock::RealTime();
  if (!pair_.drops) buffer_ += std::max(1.0f, pair_.from->vessel().capacityMl / 12) * Clock::RealDelta();
  if (now < next_) return;
  if (pair_.drops) {
    next_ = now + DropEvery;
    return Drop();
  }
  next_ = now + ShareEvery;
  const bool flows = pair_.from->PourInto(*pair_.into, std::exchange(buffer_, 0)) > LeastPoured;
  if (!flows) Release();
}

void LabPour::OnFrame() {
  if (held_) Flow();
  if (!waiting_.from) {
    if (!LabCard::Showing()) LabCloseUp::End();  // it may be gone
    if (!held_) Rest();
    return;
  }
  if (Keyboard::WentDown(Key::Escape) && !Editing::EditTypingFocus::Active()) {
    Keyboard::Take(Key::Escape);
    return Cancel();
  }
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const bool walks = me && Distance(me->node().position(), stood_) > 0.3f;
  if (walks && !LabCard::Showing()) LabCloseUp::End();
  const Node* eye = QueltViewer::Eye();
  if (eye && Distance(eye->position(), waiting_.from->node().position()) > WalkedAway) Cancel();
}

// ---- adding a substance

void LabPour::AskWhat(LabObject& target) {
  static PerRun<Own<CreatorModal>> dialog;
  static constexpr double Amounts[]{LabMix::MlPerDrop, 1, 5};
  auto* glass = target.node().Get<LabContainer>();
  if (!glass) return;
  dialog = CreatorUI::MakeModal("QueltLabAdd", "lab.add.title", 520);
  CreatorModal& modal = **dialog;
  modal.InPlay();
  const auto close = [] { dialog = nullptr; };
  modal.Closing.Listen(Action<>(close));
  auto ml = std::make_shared<double>(Amounts[1]);
  CreatorUI::Choice(*modal.body, "Amount", {"lab.add.drop", "lab.add.ml1", "lab.add.ml5"}, 1,
                    Action<int>([ml](int chosen) { *ml = Amounts[chosen]; }));
  const bool unnamed = target.Block().labelMode == LabBlock::Hidden;
  for (const Json& id : target.Value("allowed")) {
    const SubstanceDef* substance = LabSubstances::Get(AsText(id).value_or(""));
    if (!substance) continue;
    const Action<> add([ml, close, id = substance->id, glass = Ref<LabContainer>(glass)] {
      if (!glass || glass->Add(id, *ml)) close();
    });
    QueltButton& button = CreatorUI::Button(*modal.body, "", ButtonVariant::Secondary, "add_circle", add);
    button.node().name = substance->id;
    button.label->SetTags(false).SetText(unnamed ? QueltLoc::Get("lab.add.unnamed") : substance->Name());
    CreatorUI::Dot(button, substance->DotColour(), 14).node().SetIndex(0);
  }
  modal.Show(true);
}

void LabPour::Boot() {
  LabInput::taken->Add(&LabPour::Pick);
  LabCard::filled->Add(&LabPour::FillCard);
  LabCard::inUse->Add([] { return instance_ && instance_->held_; });
  LabCard::Closed->Listen([] {
    if (!instance_) return;
    instance_->Release();
    instance_->pair_ = {};
  });
  // Makers choose the glass by selecting it.
  QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>([](QueltEditPresenter& made) {
    made.Session().SelectionChanged.Listen(Action<Editing::IEditTarget*>([](Editing::IEditTarget* now) {
      if (auto* lab = now ? now->node().Get<LabObject>() : nullptr) Pick(*lab);
    }));
  }));
}

}  // namespace Quelt::Interactables
