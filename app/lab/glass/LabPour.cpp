/*
 * Pours with mouse or touch through two states of one kept component: waiting_ holds a source
 * until Pick finds the second glass, then pair_ holds both while the card of the source shows the
 * panel. Its buttons call Press and Release; in between OnFrame runs Flow, which gathers
 * millilitres in buffer_ and hands them on in shares, or lets single drops fall. What was poured
 * comes back through LabContainer::Poured, and given_ adds it up for the figure on the card. Boot
 * ties all this to the input, the card and the close-up.
 */
#include "app/lab/glass/LabPour.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/HoldPress.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCardPage.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabWear.h"
#include "app/making/editing/EditSession.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using namespace Creator;
using UI::PlayNotice, UI::ToastKind;

namespace {
constexpr float WalkedAway = 5;       // metres
// Less than this counts as nothing, so what rounding leaves in the sums is neither sent nor taken
// for a refusal.
constexpr double LeastPoured = 1e-6;  // mL

std::string Millilitres(double ml) { return UI::QueltNumbers::Say(ml, "0.00") + " mL"; }

// Pick asks the same two questions one by one, because it has a notice for each.
bool MayPourInto(const LabObject& lab) {
  const auto* glass = lab.node().Get<LabContainer>();
  return glass && glass->Receives() && lab.MayUse();
}

// The glass from which one pours, and those that one may mean.
std::vector<LabObject*> ChoiceFor(const LabContainer& from) {
  constexpr float Near = 0.7f;  // metres
  std::vector<LabObject*> things;
  for (const LabContainer* glass : LabContainer::Present()) {
    // The source is let in untested: it belongs in the view even if it can't receive anything
    // itself.
    const bool fits = glass == &from || MayPourInto(glass->Lab());
    if (fits && Distance(glass->node().position(), from.node().position()) < Near) things.push_back(&glass->Lab());
  }
  return things;
}

// Parts of a tube stand behind the rails of its rack: whoever clicks there means the tube.
LabContainer* TubeInRack(const LabObject& rack) {
  constexpr float Reach = 0.11f;  // metres: half of a rack
  const Camera* camera = QueltViewer::Camera();
  if (rack.kind != "rack" || !camera) return nullptr;
  // Measures on the screen, from the click to the point halfway between the glass's own position
  // and its mouth. Only glasses within Reach of the rack compete, and the one whose middle lies
  // nearest to the click wins.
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

// OnFrame puts the component to rest when nothing is held or awaited, so it has to be woken for
// each new choice or pair.
LabPour& LabPour::Ensure() {
  if (!instance_) instance_ = Scenes::Kept().Add("QueltLabPour").Add<LabPour>();
  instance_->Wake();
  return *instance_;
}

void LabPour::OnCreate() { LabContainer::Poured->Listen(this, &LabPour::HearPoured); }

// ---- choosing the other glass

bool LabPour::Picking() { return instance_ && instance_->waiting_.from; }

// Leaves pair_ alone, so a pour that is set up on the card isn't touched. The close-up stays as
// long as a card is showing.
void LabPour::Cancel() {
  if (!instance_ || !instance_->waiting_.from) return;
  instance_->waiting_ = {};
  if (!LabCard::Showing()) LabCloseUp::End();
}

void LabPour::Begin(LabObject& source, bool drops) {
  auto* from = source.node().Get<LabContainer>();
  // Single drops are let through without the question about corrosive liquids and what one wears.
  if (!from || (!drops && LabWear::Blocks(LabChem::Corrosive(from->Mix())))) return;
  // Set before the card closes, so that Picking, which Boot adds to LabCloseUp::stays, already
  // answers yes.
  Ensure().waiting_ = {.from = Ref<LabContainer>(from), .drops = drops};
  if (LabCloseUp::Active()) {  // the other glass may be out of sight, or behind the card
    LabCard::CloseCard();
    LabCloseUp::Around(ChoiceFor(*from));
    const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    // Only the close-up needs this: OnFrame ends it once the player is more than 0.3 m from here.
    if (me) instance_->stood_ = me->node().position();
  }
  PlayNotice::ShowKey("lab.pour.pick", ToastKind::Info);
}

// A refused glass still returns true, and waiting_ stays as it is, so the next click may try
// another one. A click on the source calls the choice off and returns false, as does a click that
// leads to no glass.
bool LabPour::Pick(LabObject& target) {
  auto* into = target.node().Get<LabContainer>();
  if (Picking() && !into) into = TubeInRack(target);
  if (!Picking() || !into) return false;
  // A copy, because waiting_ is emptied before Show gets the two glasses.
  const Chosen chosen = instance_->waiting_;
  if (into == chosen.from) {
    Cancel();
    return false;
  }
  if (!into->Receives()) {
    PlayNotice::ShowKey("lab.toast.noReceive", ToastKind::Warning);
    return true;
  }
  if (!into->Lab().MayUse()) {
    PlayNotice::ShowKey("lab.toast.notAllowed", ToastKind::Warning);
    return true;
  }
  instance_->waiting_ = {};
  Show(*chosen.from, *into, chosen.drops);
  return true;
}

// ---- the card while one pours

void LabPour::Show(LabContainer& from, LabContainer& into, bool drops) {
  // Has to come before pair_ is set: if another card closes on the way, the listener in Boot
  // empties pair_.
  if (LabCard::Showing() != &from.Lab()) LabCard::Open(from.Lab());
  const LabCardPage page = LabCardPage::Of(from.Lab());
  if (!page.mayUse && !page.editing) return;  // somebody else took it while the other glass was being chosen
  Ensure().pair_ = {Ref<LabContainer>(from), Ref<LabContainer>(into), drops};
  if (LabCloseUp::Active()) LabCloseUp::OnDrops(into.Lab());  // there one sees what comes of it
  LabCard::Refresh();
}

bool LabPour::FillCard(Node& content, LabObject& lab) {
  // Either glass may vanish while the card is open; then there is no panel, and AddPanel can rely
  // on both being there.
  if (!instance_ || !instance_->pair_.from || !instance_->pair_.into) return false;
  if (&instance_->pair_.from->Lab() != &lab) return false;
  instance_->AddPanel(content);
  return true;
}

void LabPour::AddPanel(Node& content) {
  Box& card = CreatorUI::Card(content, "Pour", ColorRole::SurfaceRaised, 14, 14, 10);
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  if (isPhone) AddMeasures(card);  // half of the card has no room for all figures
  const auto [first, second] = Halves::In(card);
  CreatorUI::Label(first, pair_.drops ? "lab.pour.dropsInto" : "lab.pour.into", TextRole::BodyStrong,
                   ColorRole::TextPrimary, {pair_.into->Lab().Shown()})
      .SetWrap(true);
  if (!isPhone) AddMeasures(first);
  AddTaps(second);
  // Must be the node that AddMeasures was given, since the readings go into its row, which is
  // found by the name "Colour".
  Node& measured = isPhone ? card.node() : first;
  LabCard::AddReadings(*LabCard::ReadingsAt(measured, "Colour"), pair_.into->Lab());
  if (Node* readings = measured.Child("Colour")->Child("Readings"))  // each as wide as what was added
    UI::QueltUIFactory::FillWidth(*readings, static_cast<float>(readings->children().size()));
  LabCard::AddContents(first, pair_.into->Lab());
  CreatorUI::Hint(second, pair_.drops ? "lab.pour.dropHint" : "lab.pour.holdHint").SetWrap(true);
  Box& last = CreatorUI::Row(second, "Last", 0);
  CreatorUI::Spring(last);
  CreatorUI::Button(last, "lab.pour.done", ButtonVariant::Secondary, "check", {this, &LabPour::Done});
}

// The colour of the glass that receives, and how much went into it.
void LabPour::AddMeasures(Node& card) {
  static constexpr Color Paper{1, 1, 1, 1};  // behind the liquid, as one holds it up in a laboratory
  Box& row = CreatorUI::Row(card, "Colour", 8, 64);
  Image& colour = CreatorUI::Dot(row, Paper, 64, false);
  // Keeps its own reference to the glass, as pair_ may change while the dot still stands. If the
  // glass is gone, plain paper shows.
  const auto show = [&colour, into = pair_.into] {
    const Color liquid = into ? into->Colour() : Paper;
    // Alpha becomes the share of the liquid's colour: at 0.25 the dot is three quarters white and
    // one quarter liquid, and itself opaque.
    colour.SetColor(Lerp(Paper, liquid.WithAlpha(1), liquid.a));
  };
  show();
  pair_.into->MixChanged.Listen(&colour, show);
  Box& added = CreatorUI::StatTile(row, "", "lab.pour.added");
  constexpr float Figure = 130;  // up to 999.99 mL, in the large letters of phones
  if (UI::QueltPhoneSize::IsPhone()) UI::QueltUIFactory::Size(added).SetMinWidth(Figure);
  // Asking Known does more than read: it also notices here that the receiving glass was emptied
  // while nobody pours.
  LabCard::Follow(*added.node().Below<Label>(), [this, from = pair_.from, into = pair_.into] {
    return from && into ? Millilitres(Known(*from, *into).ml) : std::string();
  });
}

// One for most of it, and one for the end.
void LabPour::AddTaps(Node& card) {
  Box& row = CreatorUI::Row(card, "Taps", 8, 64);
  // The button has no action of its own; HoldPress does the work on down and up. quick chooses the
  // faster flow or, with drops, the shorter pause between them.
  const auto add = [&](const char* key, const char* icon, ButtonVariant look, bool quick) {
    QueltButton& tap = CreatorUI::Button(row, key, look, icon, {}, ControlSize::Large);
    UI::QueltUIFactory::FillWidth(tap);
    tap.node().Add<UI::HoldPress>([&](UI::HoldPress& hold) {
      hold.down = {this, [this, quick] { Press(quick); }};
      hold.up = {this, &LabPour::Release};
    });
  };
  add(pair_.drops ? "lab.pour.drop" : "lab.pour.slowly", "water_drop",
      pair_.drops ? ButtonVariant::Primary : ButtonVariant::Secondary, false);
  add(pair_.drops ? "lab.pour.quick" : "lab.pour.hold", "water_full",
      pair_.drops ? ButtonVariant::Secondary : ButtonVariant::Primary, true);
}

void LabPour::Done() {
  // Comes first, because the rest in buffer_ can only be handed on while pair_ still names the
  // glasses.
  Release();
  pair_ = {};
  LabCard::Refresh();
}

LabPour::Given& LabPour::Known(LabContainer& from, LabContainer& into) {
  constexpr double Spilled = 0.5;  // mL: less than that comes and goes while the room hasn't decided yet
  auto found = std::ranges::find_if(
      given_, [&](const Given& one) { return one.from.Get() == &from && one.into.Get() == &into; });
  if (found == given_.end()) {
    std::erase_if(given_, [](const Given& one) { return !one.from || !one.into; });
    found = given_.insert(given_.end(), {Ref<LabContainer>(from), Ref<LabContainer>(into)});
  }
  if (into.Volume() < found->held - Spilled) found->ml = found->held = 0;
  found->held = std::max(found->held, into.Volume());
  return *found;
}

void LabPour::HearPoured(LabContainer& from, LabContainer& into, double ml, LabObject::Player by) {
  // The event tells of other players' pours too; the figure counts just one's own.
  if (by == QueltCreatorNet::Me()) Known(from, into).ml += ml;
}

// ---- the liquid

void LabPour::Press(bool quick) {
  if (!pair_.from || !pair_.into) return;
  Wake();
  held_ = true;
  quick_ = quick;
  buffer_ = 0;
  // The first share leaves after 0.2 s, and a shorter tap is served by Release. With drops, the
  // first one falls at once, and Drop sets its own time.
  next_ = Clock::RealTime() + ShareEvery;
  if (pair_.drops) Drop();
}

// People who may not pour are told once, however long they hold the button.
void LabPour::Drop() {
  next_ = Clock::RealTime() + (quick_ ? QuickDropEvery : DropEvery);
  if (pair_.from->DropInto(*pair_.into, 1) <= 0) Release();
}

void LabPour::Release() {
  // Button, Done, a closing card and a failed share may all end the same pour; the exchange lets
  // only the first of them hand on the rest.
  if (!std::exchange(held_, false)) return;
  // What WholeDrops leaves over is given up here, whereas Flow keeps it for the next share.
  const double rest = LabMix::WholeDrops(buffer_);
  if (!pair_.drops && rest > LeastPoured && pair_.from && pair_.into) pair_.from->PourInto(*pair_.into, rest);
  buffer_ = 0;
}

void LabPour::Flow() {
  if (!pair_.from || !pair_.into) return Release();
  const double now = Clock::RealTime();
  if (!pair_.drops) {
    // A twelfth of the source's capacity a second, but at least 1 mL: a 250 mL beaker gives about
    // 20.8 mL a second, thus some 4.2 mL a share, and a 10 mL tube gives 1.
    const double quick = std::max(1.0f, pair_.from->vessel().capacityMl / 12);
    buffer_ += (quick_ ? quick : Slowly) * Clock::RealDelta();
  }
  if (now < next_) return;
  if (pair_.drops) return Drop();
  next_ = now + ShareEvery;
  const double share = LabMix::WholeDrops(buffer_);
  buffer_ -= share;
  // A share too small to send is no refusal, and the flow goes on gathering. If PourInto moves
  // nothing of a real share, the pour ends as if the button had been let go.
  const bool flows = share < LeastPoured || pair_.from->PourInto(*pair_.into, share) > LeastPoured;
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
  // Two distances count: a few steps end the close-up but leave the choice open, while an eye more
  // than WalkedAway from the source calls the choice off.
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
  // A new dialog takes the place of one that is still open, as there is one slot for it.
  dialog = CreatorUI::MakeModal("QueltLabAdd", "lab.add.title", 520);
  CreatorModal& modal = **dialog;
  PlayPaper::Under(modal);
  modal.InPlay();
  const auto close = [] { dialog = nullptr; };
  modal.Closing.Listen(Action<>(close));
  // Shared, since the choice and the buttons use it long after this function has returned. It
  // starts at 1 mL, which matches the choice preselected below.
  auto ml = std::make_shared<double>(Amounts[1]);
  CreatorUI::Choice(*modal.body, "Amount", {"lab.add.drop", "lab.add.ml1", "lab.add.ml5"}, 1,
                    Action<int>([ml](int chosen) { *ml = Amounts[chosen]; }));
  const bool unnamed = target.Block().labelMode == LabBlock::Hidden;
  for (const Json& id : target.Value("allowed")) {
    const SubstanceDef* substance = LabSubstances::Get(AsText(id).value_or(""));
    // Entries that aren't text or name no known substance get no button.
    if (!substance) continue;
    const Action<> add([ml, close, id = substance->id, glass = Ref<LabContainer>(glass)] {
      // Closes when the substance went in or the glass is gone; if Add refuses, the dialog stays
      // for another try.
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
  // While one chooses, the source and whatever can't be poured into are reported as idle.
  LabInput::idle->Add(
      [](LabObject& lab) { return Picking() && (&instance_->waiting_.from->Lab() == &lab || !MayPourInto(lab)); });
  LabCard::filled->Add(&LabPour::FillCard);
  LabCard::inUse->Add([] { return instance_ && instance_->held_; });
  LabCloseUp::stays->Add(&LabPour::Picking);
  // Releases before pair_ is emptied, for the same reason as in Done. waiting_ must survive,
  // because Begin itself closes the card in the middle of a choice.
  LabCard::Closed->Listen([] {
    if (!instance_) return;
    instance_->Release();
    instance_->pair_ = {};
  });
  // Makers choose the glass by selecting it.
  QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>([](QueltEditPresenter& made) {
    made.Session().SelectionChanged.Listen(Action<Editing::IEditTarget*>([](Editing::IEditTarget* now) {
      // Without an open choice Pick does nothing, so ordinary selecting isn't disturbed.
      if (auto* lab = now ? now->node().Get<LabObject>() : nullptr) Pick(*lab);
    }));
  }));
}

}  // namespace Quelt::Interactables
