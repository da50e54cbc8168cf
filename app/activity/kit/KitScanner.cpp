/*
 * Lets the player aim at items and info cards in the room and read them on a card. Watch moves the
 * aim, picks the thing under it, names it on the plate and scans it after a tap; the button in the
 * bar calls the same Scan. Scan fills the card and, alongside, reading_, which is what gets pinned
 * if the player keeps it. The aim point at_ and the thing aimed_ are shared by these steps, so at_
 * has to be settled before Aim runs.
 */
#include "app/activity/kit/KitScanner.h"

#include <numbers>

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/spots/TakenItem.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Color Plain{0.95f, 0.97f, 0.98f, 0.7f};

PerRun<Ref<KitScanner>> openScanner;

// Cuts the ray down to the stretch that lies between the box's two planes on each axis in turn;
// the ray meets the box if some stretch is left. With 2 to 4 on one axis and 5 to 6 on another,
// from is 5 and to is 4, so it misses.
bool Crosses(const Ray& ray, const Bounds& box) {
  // Starting at 0 leaves out boxes behind the eye, while an eye inside a box still counts as a
  // hit.
  float from = 0, to = std::numeric_limits<float>::max();
  for (int axis = 0; axis < 3; ++axis) {
    const float way = ray.direction[axis], start = ray.origin[axis];
    // Along this axis the ray hardly moves, and dividing by way would blow up. It stays between
    // the two planes if it starts there, and else never gets in.
    if (std::abs(way) < 1e-6f) {
      if (start < box.min[axis] || start > box.max[axis]) return false;
      continue;
    }
    const float a = (box.min[axis] - start) / way, b = (box.max[axis] - start) / way;
    // Which plane is met first depends on the sign of way, hence the min and max of a and b.
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
  }
  return from <= to;
}

float AngleBetween(Vector3 a, Vector3 b) {  // degrees
  // Takes vectors of any length, as both arguments grow by the same factor, and stays exact for
  // small angles, where an arc cosine would not.
  return std::atan2(Cross(a, b).Length(), Dot(a, b)) * 180 / std::numbers::pi_v<float>;
}

// Things that one points at come before those beside that, and of these the nearest.
Component* Aim(Vector2 at) {
  const Camera* eye = QueltViewer::Camera();
  if (!eye) return nullptr;
  const Ray ray = eye->Through(at);
  std::vector<Component*> things;
  for (QueltItem* item : QueltItem::Present()) things.push_back(item);
  for (QueltInfo* info : QueltInfo::Present()) things.push_back(info);
  Component* best = nullptr;
  // The widest angle allowed is also the first one to beat, so a thing further off than that never
  // becomes best.
  float bestAngle = KitScanner::Angle * (DeviceManager::IsMobile() ? 2 : 1);  // a finger is wide
  for (Component* thing : things) {
    Node* seen = TakenItem::Seen(thing->node());
    if (!seen || !seen->shown()) continue;
    const Bounds area = QueltSight::DrawnArea(seen);
    if (area.size().Length() < 1e-5f) continue;
    // Clamping the eye's position to the box gives the nearest point of the box, so reach is
    // measured to its surface and not its middle. From inside the box the distance is 0.
    if ((Min(Max(ray.origin, area.min), area.max) - ray.origin).Length() > KitScanner::Reach) continue;
    // Anything the ray goes through gets 0, however far its centre is from the ray; the others get
    // the angle to their centre.
    const float angle = Crosses(ray, area) ? 0 : AngleBetween(ray.direction, area.center() - ray.origin);
    // Sight is tested last, and only for a thing that would win. One that is hidden leaves the
    // best so far in place.
    if (angle >= bestAngle || !QueltSight::Visible(seen, area)) continue;
    best = thing;
    bestAngle = angle;
  }
  return best;
}

std::string NameOf(const Component& thing) {
  if (const auto* item = dynamic_cast<const QueltItem*>(&thing)) return item->Name();
  // The cast to a reference throws for any other kind of component; Aim hands out only items and
  // infos.
  return dynamic_cast<const QueltInfo&>(thing).Title();
}

}  // namespace

bool KitScanner::CanRead(const RuntimeMadeObject& thing) {
  return thing.node().Get<QueltItem>() || thing.node().Get<QueltInfo>();
}

void KitScanner::Open() {
  if (!QueltKit::HasTool(KitSettings::Scanner)) return;
  // One scanner serves the whole run: it is made at the first opening and begun again at later
  // ones.
  if (!*openScanner) openScanner = Ref<KitScanner>(Make<KitScanner>("QueltKitScanner"));
  (*openScanner)->Begin();
}

std::string_view KitScanner::Tool() const { return KitSettings::Scanner; }

void KitScanner::OnCreate() {
  Build();
  // Texts are set while building, so a change of language clears everything under the node and
  // builds it anew, which also renews pointer_, ring_ and plate_.
  UI::QueltLoc::Changed().Listen(Action<>(this, [this] {
    CreatorUI::Clear(node());
    Build();
  }));
}

void KitScanner::OnDisable() {
  KitFinder::OnDisable();
  Hide();
}

void KitScanner::Build() {
  const auto middle = [](Box& box) -> Box& { return box.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}); };
  // A point without size in the middle of the screen. Ring, dot and plate hang on it, so Follow
  // moves them all by setting one position.
  pointer_ = Factory::Rect(node(), "Pointer");
  middle(*pointer_).SetAnchoredPosition({}).SetSizeDelta({});
  ring_ = Factory::Rect(*pointer_, "Aim");
  middle(*ring_).SetAnchoredPosition({}).SetSizeDelta({76, 76});
  Border(*ring_, Plain, 3);
  Image& dot = CreatorUI::Dot(*pointer_, CreatorUI::C(ColorRole::Accent), 8);
  // The dot sits right at the aim, where Follow and Tapped look for interface in the way; it must
  // not be found there itself.
  dot.pointerTarget = false;
  middle(dot.box()).SetAnchoredPosition({}).SetSizeDelta({8, 8});
  plate_ = Plate(*pointer_);
  middle(*plate_->node().parent()->Get<Box>()).SetAnchoredPosition({0, -70});

  Box& bar = Factory::Panel(node(), "Bottom", ColorRole::Surface, 14).box();
  PlayPaper::Under(bar.node());
  bar.SetSize({DeviceManager::IsMobile() ? 600.0f : 760, UI::QueltPhoneSize::IsPhone() ? 76.0f : 64});
  bar.node().SetLocalScale(One * UI::QueltPhoneSize::Growth());
  UI::ScreenPieces::Add(bar, {.rank = UI::ScreenRank::Stick,
                              .spots = {{.corner = {0.5f, 0}, .inwards = {0, 28}, .aside = 300, .up = 400}},
                              .covers = true});
  Factory::Row(bar, 14, {18, 12, 10, 10});
  CreatorUI::Icon(bar, "scan", 24, ColorRole::Accent);
  Label& hint = CreatorUI::Words(bar, "", TextRole::BodySmall, ColorRole::TextSecondary);
  Factory::Size(hint.SetWrap(true).SetAlign(AlignX::Left, AlignY::Middle), 10, 40, 1);
  SayKeys(hint, "kit.scanner.keys");
  CreatorUI::Button(bar, "kit.scanner.scan", ButtonVariant::Primary, "scan", {this, &KitScanner::Scan}).node().name =
      "Scan";
  AddWayOut("kit.scanner.close.tip");
}

void KitScanner::Opened() { at_ = Screen::Size() / 2; }

// On the thing itself. People stand in the middle of their own view on a phone, and hide what they aim at.
bool KitScanner::Tapped() {
  constexpr float Slop = 20;  // pixels
  const Finger* finger = DeviceManager::IsMobile() && Listens() ? Fingers::Primary() : nullptr;
  // Counts only a finger just lifted that hardly moved from where it came down, and not one on a
  // button or panel; a longer way is a drag.
  if (!finger || !finger->ended || (finger->start - finger->position).Length() > Screen::Slip(Slop) ||
      Hits::First(finger->position))
    return false;
  // Watch aims right after this, so the thing under the finger is scanned and not the one in the
  // middle, where Follow had just put the aim.
  at_ = finger->position;
  return true;
}

// While one turns the view, or points at a button, it stays where it was.
void KitScanner::Follow() {
  const Vector2 screen = Screen::Size();
  const Mouse* mouse = DeviceManager::IsDesktop() ? Mouse::Current() : nullptr;
  // With no mouse, or with the cursor captured, the aim is the middle of the screen.
  if (!mouse || !QueltPointerMode::IsCursorFree()) {
    at_ = screen / 2;
  } else if (const Vector2 point = mouse->position();
             !QueltPointerMode::Turning() && Rect{0, 0, screen.x, screen.y}.Contains(point) && !Hits::First(point)) {
    at_ = point;
  }
  // From pixels to canvas units, counted from the middle: on a screen 1920 wide at scale 1.5, a
  // point at x 1440 gives (1440 - 960) / 1.5 = 320. The lower limit keeps a scale of 0 from
  // dividing.
  pointer_->SetAnchoredPosition((at_ - screen / 2) / std::max(node().Get<::Canvas>()->Scale(), 0.01f));
}

// The order matters: Follow sets at_, a tap may override it, Aim reads it, and Scan comes last
// because it reads the fresh aimed_.
void KitScanner::Watch() {
  Follow();
  const bool tapped = Tapped();
  aimed_ = Ref<Component>(Aim(at_));
  plate_->SetText(aimed_ ? QueltLoc::Get("kit.scanner.aimed", {NameOf(*aimed_)})
                         : QueltLoc::Get("kit.scanner.nothing"));
  const Color colour = aimed_ ? CreatorUI::C(ColorRole::Accent) : Plain;
  for (Node* side : ring_->node().children()) side->Get<Image>()->SetColor(colour);
  if (tapped) Scan();
}

// The first press puts away the card, the next one closes the scanner.
void KitScanner::Escape() { card_ && card_->IsShown() ? Hide() : Close(); }

// People who turn the view with the mouse go on to the next thing.
void KitScanner::Hide() {
  if (card_) card_->Show(false);
  // turned_ is cleared as it is read, so the pointer is captured once for each card, though Hide
  // is reached from buttons, from Closing and from OnDisable.
  if (std::exchange(turned_, false) && QueltPointerMode::Instance() && !EditMode::IsOn()) QueltPointerMode::Capture();
}

// ---- a reading

void KitScanner::Scan() {
  if (!aimed_) return UI::PlayNotice::ShowKey("kit.scanner.missed");
  if (!card_) {
    card_ = CreatorUI::MakeModal("QueltKitScanned", "", 440, 0, true, CreatorUI::ModalOrder + 2);
    PlayPaper::Under(*card_);
    card_->InPlay();
    card_->Closing.Listen(this, &KitScanner::Hide);
  }
  // The card is made once and used again, so what the last reading left in it goes first.
  CreatorUI::Clear(*card_->body);
  CreatorUI::Clear(*card_->footer);
  card_->Kicker(QueltLoc::Get("kit.scanner.kicker"));
  // A fresh pin, as ShowItem adds to its text line by line and may return before it sets a
  // picture.
  reading_ = {.kind = NotePin::Scan};
  if (const auto* item = dynamic_cast<const QueltItem*>(aimed_.Get()))
    ShowItem(*item);
  else
    ShowCard(dynamic_cast<const QueltInfo&>(*aimed_));
  ShowReading();
}

void KitScanner::ShowItem(const QueltItem& item) {
  reading_.reference = KitParts::SubjectOf(item.element());
  reading_.title = item.Name();
  const std::shared_ptr<const ItemDef> def = item.Def();
  // Without a definition the reading still has its reference and name, enough to show and to pin.
  if (!def) return;
  Box& body = *card_->body;
  reading_.picture = def->icon;
  const std::string description = def->description.Get();
  if (!description.empty())
    CreatorUI::Words(body, description, TextRole::Body, ColorRole::TextSecondary).SetTags(false).SetWrap(true);
  for (const ItemProperty& property : def->properties) {
    const std::optional<Json> value = item.Value(property.key);
    // A property this item has no value for gets no row, and no line in the pin.
    if (!value) continue;
    // A property without a name in this language shows its key.
    const std::string name = property.name.Get(), label = name.empty() ? property.key : name,
                      words = property.Words(*value);
    Box& row = CreatorUI::Row(body, "Property", 12, 30);
    Factory::Size(CreatorUI::Words(row, label, TextRole::Body, ColorRole::TextSecondary).SetTags(false), 10, 28, 1);
    Label& said = CreatorUI::Words(row, words, TextRole::BodyStrong);
    Factory::Size(said.SetTags(false).SetAlign(AlignX::Right, AlignY::Middle), 180, 28, 0);
    // The pin gets the same words as the row, one line for each property, with the break only
    // between lines.
    reading_.text += (reading_.text.empty() ? "" : "\n") + QueltLoc::Get("common.labelValue", {label, words});
  }
  if (def->properties.empty() && description.empty()) CreatorUI::Hint(body, "kit.scanner.noProperties");
}

void KitScanner::ShowCard(const QueltInfo& info) {
  const InfoBlock& block = info.block();
  reading_.reference = KitParts::SubjectOf(info.element());
  reading_.title = info.Title();
  reading_.text = block.text.Get();
  Box& body = *card_->body;
  if (!block.pictures.empty()) {
    // Only the first picture is shown and kept with the pin.
    reading_.picture = block.pictures.front();
    Image& frame = Factory::Panel(body, "Picture", ColorRole::SurfaceSunken, 12);
    Factory::Size(frame, -1, 170, 1, 0);
    CreatorPicture::Show(frame, reading_.picture, {.inset = 6, .icon = 40});
  }
  if (!reading_.text.empty())
    CreatorUI::Words(body, reading_.text, TextRole::Body, ColorRole::TextSecondary).SetTags(false).SetWrap(true);
}

void KitScanner::ShowReading() {
  card_->title->SetText(reading_.title);
  // Raised for each reading, whether or not the player goes on to keep it.
  QueltKit::RaiseScanned(reading_.reference, reading_.title);
  CreatorUI::Spring(*card_->footer);
  if (QueltKit::HasTool(KitSettings::Notebook)) {
    CreatorUI::Button(*card_->footer, "kit.keep", ButtonVariant::Secondary, "flag",
                      {this,
                       [this] {
                         // Pin comes before Hide and takes reading_ as it is at the press, which
                         // is the reading on the card.
                         QueltKit::Pin(reading_);
                         Hide();
                       }},
                      ControlSize::Medium, "kit.keep.tip")
        .node()
        .name = "Keep";
  }
  CloseButton(*card_->footer, {this, &KitScanner::Hide});
  // Noted before the card shows, while the pointer is still as the player had it; Hide uses it to
  // decide whether to capture the pointer again.
  turned_ = !QueltPointerMode::IsCursorFree();
  card_->Show(true);
}

}  // namespace Quelt::Creator
