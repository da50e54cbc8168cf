/*
 * Runs the mode in which pointing at a thing in the space answers a Question. Begin moves the
 * script editor aside, tries to turn editing on, marks the things and shows a banner. Taps arrive
 * through TryPress, Drag and Release, or through ReadTap if editing did not come on, and both ways
 * end in Choose. OnDestroy takes back what Begin set up, however the mode ends. ThingField starts
 * the mode from a block's field.
 */
#include "app/blocks/workspace/picking/ObjectPickerMode.h"

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/RoomEffects.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/marks/EditHighlightCage.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using namespace Quelt::Editing;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

constexpr double LookEvery = 0.1;  // seconds, while the pointer rests and the view may move

bool IsSurroundings(const Node* thing) {
  const auto* target = thing ? thing->Get<IEditTarget>() : nullptr;
  return target && target->IsSurroundings();
}

void Highlight(Node* thing, bool on) {
  if (on && IsSurroundings(thing)) return;  // the line would be around everything
  if (auto* item = thing ? thing->Get<ObjectSelectorItem>() : nullptr) item->SetHighlighted(on);
}

}  // namespace

// Only a dynamic dropdown whose list is registered and marked as one of objects gets this field.
bool ThingField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  const DropdownList* list =
      asked.type == ParameterType::DynamicDropdown ? DynamicDropdownRegistry::Get(asked.dynamicProviderKey) : nullptr;
  return list && list->ofObjects;
}

// A new block is rarely about the whole building, and running it as it came would turn that over.
std::string ThingField::First() const {
  std::string first = ChoiceField::First();
  // A value equal to Lately() is kept even if it names the surroundings.
  if (first == Lately() || !IsSurroundings(ObjectSelectorRegistry::GetObject(first))) return first;
  for (const Option& option : Options()) {
    if (!IsSurroundings(ObjectSelectorRegistry::GetObject(option.value))) return option.value;
  }
  // Reached when every option is part of the surroundings, so there is nothing better to offer.
  return first;
}

// ---- beginning and ending

void ObjectPickerMode::EnterPickerMode(const ChoiceField& field) {
  if (!CommandsManager::Instance) return;
  Question question;
  // Options without an object at present are left out. The question may end up empty, which the
  // banner then says.
  for (const ChoiceField::Option& option : field.Options()) {
    if (Node* thing = ObjectSelectorRegistry::GetObject(option.value)) question.things.push_back({thing, option.value});
  }
  // The field may be built anew meanwhile.
  question.chosen =
      Action<const Thing&>([guid = field.block().Guid, socket = field.input().Socket()](const Thing& thing) {
        // Looked up again by Guid and socket when the answer comes. If the block, its input or the
        // field is gone, the choice is dropped.
        BlockView* block = Workspace::Instance ? Workspace::Instance->Find(guid) : nullptr;
        BlockSlot* input = block ? block->Input(socket) : nullptr;
        if (input && input->field && Workspace::MayEdit()) input->field->Choose(thing.value);
      });
  Ask(std::move(question));
}

void ObjectPickerMode::Ask(Question question) {
  // While one question is running, another is ignored: neither its `chosen` nor its `ended` is
  // called.
  if (!IsPicking()) Scenes::Active().Add("ObjectPickerMode").Add<ObjectPickerMode>().Begin(std::move(question));
}

void ObjectPickerMode::Begin(Question question) {
  Instance = this;
  question_ = std::move(question);
  if (CommandsManager::Instance) CommandsManager::Instance->StandAside(true);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.HoldForPicking(true);
  // Has to be read before editing is switched on below, or it would no longer tell how things
  // were.
  restoreEditMode_ = !session.IsEditing();
  session.SetEditing(true);
  // Asking for editing doesn't mean getting it, so the result is read back. It decides how taps
  // are read and whether leaving edit mode ends the picking.
  edits_ = session.IsEditing();
  EditPointerClaims::Add(this);
  // Every thing needs a live node at this point, since a cage is built on it. Later on nodes may
  // vanish, so OnDestroy tests them first.
  for (const Thing& thing : question_.things) {
    Highlight(thing.node.Get(), true);
    EditHighlightCage& cage = EditHighlightCage::Build(*thing.node);  // seen where there is no shape: around words
    cage.Paint(QueltFocusHighlight::Colour());
    cages_.emplace_back(cage.node());
  }
  BuildBanner();
}

void ObjectPickerMode::BuildBanner() {
  Canvas& canvas = CreatorUI::Canvas("PickerOverlay", CreatorUI::PanelOrder + 200, false);
  banner_ = canvas.node();
  Node& card = canvas.node().AddChild("Banner");
  card.Add<Box>().SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, -20});
  card.SetLocalScale(One * QueltPhoneSize::Growth());
  OverRoom::Add(*card.Get<Box>(), OverRoom::Work);
  AddCardBack(card, ColorRole::SurfaceRaised, 10, QueltLift::Menu);
  Factory::Row(card, 14, {22, 10, 0, 0});
  Factory::Size(card, -1, 64);
  card.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  CreatorUI::Icon(card, "colorize", 24, ColorRole::Accent);
  // A question without things still opens the banner, which explains this and offers the way out.
  CreatorUI::Label(card, question_.things.empty() ? "flow.pick.nothing" : question_.lineKey, TextRole::BodyStrong)
      .SetWrap(false);
  CreatorUI::Button(card, "common.cancel", ButtonVariant::Secondary, "", {this, &ObjectPickerMode::Cancel});
}

void ObjectPickerMode::Cancel() { DestroyNow(node()); }

void ObjectPickerMode::OnDestroy() {
  EditPointerClaims::Remove(this);
  if (banner_) DestroyNow(*banner_);
  for (const Thing& thing : question_.things) {  // a script may have lit it before
    if (thing.node) Highlight(thing.node.Get(), RoomEffects::HoldsForAll("highlight", thing.node.Get()));
  }
  for (const Ref<Node>& cage : cages_) {
    if (cage) Destroy(*cage);
  }
  // Uses Instance rather than Ensure(), so that ending the mode doesn't create a presenter.
  if (QueltEditPresenter::Instance) {
    EditSession& session = QueltEditPresenter::Instance->Session();
    // Whoever was editing before the picking goes on editing after it.
    if (restoreEditMode_) session.SetEditing(false);
    session.HoldForPicking(false);
  }
  question_.ended();
  if (CommandsManager::Instance) CommandsManager::Instance->StandAside(false);
}

void ObjectPickerMode::OnFrame() {
  // Tested only if editing came on. Otherwise IsEditing() would be false from the start and the
  // mode would end in its first frame.
  if (edits_ && !QueltEditPresenter::IsEditing()) return Cancel();  // it was left, or may not go on
  if (!Keyboard::WentDown(Key::Escape)) return edits_ ? void() : ReadTap();
  // Takes the key, so that the same press doesn't also close something else.
  Keyboard::Take(Key::Escape);
  Cancel();
}

// While the space can't be edited, nobody else tells of taps. A finger that moves looks around.
void ObjectPickerMode::ReadTap() {
  const Finger* finger = Fingers::Primary();
  // Counts only when the finger is lifted, and not if it went down on the interface.
  if (!finger || !finger->ended || EditPointerOverUi::Chrome(finger->start)) return;
  if ((finger->position - finger->start).Length() <= Screen::Slip(EditWorldInput::TapSlopPixels))
    Choose(finger->position);
}

// ---- pointing

const ObjectPickerMode::Thing* ObjectPickerMode::At(Vector2 pixel) const {
  const Camera* view = QueltViewer::Camera();
  const IEditTarget* target = view ? EditPicker::Pick(*view, pixel) : nullptr;
  if (!target) return nullptr;
  const std::vector<Thing>& things = question_.things;
  // The target that was hit must itself be in the question; any other gives null. The result
  // points into question_ and is valid only as long as that is.
  auto found = std::ranges::find(things, &target->node(), [](const Thing& thing) { return thing.node.Get(); });
  return found == things.end() ? nullptr : &*found;
}

bool ObjectPickerMode::IsWanted(Vector2 pixel) {
  if (!IsPicking()) return false;
  Look& last = Instance->look_;
  // For a resting pointer the answer is reused for 0.1 seconds, which saves a pick in each call; a
  // moved pointer is looked up at once.
  if (last.pixel == pixel && Clock::RealTime() - last.at < LookEvery) return last.wanted;
  last = {pixel, Clock::RealTime(), Instance->At(pixel) != nullptr};
  return last.wanted;
}

bool ObjectPickerMode::TryPress(Vector2 point, const Camera&) {
  // The press is claimed wherever it lands, also beside the things. Whether it hits one is decided
  // on release.
  pressed_ = point;
  moved_ = false;
  return true;
}

void ObjectPickerMode::Drag(Vector2 point, const Camera&) {
  // Once set, it stays set until the next press, so moving away and back is no tap.
  moved_ = moved_ || (point - pressed_).Length() > Screen::Slip(EditWorldInput::TapSlopPixels);
}

void ObjectPickerMode::Release(bool completed) {
  // Picks where the press began, whereas ReadTap picks where the finger was lifted.
  if (completed && !moved_) Choose(pressed_);
}

void ObjectPickerMode::Choose(Vector2 pixel) {
  const Thing* found = At(pixel);
  // A tap beside the things changes nothing, and the picking goes on.
  if (!found) return;
  // Both are copied because Cancel() destroys this object, and with it question_, to which `found`
  // points.
  const Thing thing = *found;
  const Action<const Thing&> chosen = question_.chosen;
  // Comes before the answer, so that editing, highlights and the script editor are restored when
  // `chosen` runs.
  Cancel();
  chosen(thing);
}
