/*
 * Shows a viewfinder, frames the things and people in view, and puts photos that name them into
 * the notebook. Open makes or reuses one camera; from then on Watch searches the view five times a
 * second with Find, and Mark lays a frame and a name over each subject. Shoot searches once more
 * and starts Take, which waits for Photograph to render, read back, encode and store the picture.
 * Opened changes the player's view and OnDisable puts it back, so the two belong together.
 */
#include "app/activity/kit/KitCamera.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/spots/TakenItem.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/ReadBack.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Rects.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Color White{0.95f, 0.97f, 0.98f, 1}, Amber{0.98f, 0.75f, 0.14f, 1};
constexpr int AllWindows = 30000;  // toasts are above
constexpr double FindEvery = 0.2;
constexpr float Inner = 0.2f;  // subjects lie so far from the edges, as a share of the picture
constexpr float PlateHeight = 34, BarFoot = 36;

// Where the trigger is under a thumb, the bar has only words.
float BarHeight() { return DeviceManager::IsMobile() ? 52 : 96; }

PerRun<Ref<KitCamera>> instance;

// Where a place appears on the screen, or on the panel before a wearer. Behind the eye, z is below 0.
Vector3 OnScreen(const Camera& eye, Vector3 place) {
  // Without a panel the camera's own projection is enough. With one, the line from the eye to the
  // place is cut with the plane of the panel: if the panel is 2 m ahead and the place 4 m ahead
  // and 1 m to the side, the factor is 0.5 and the line meets the panel 0.5 m to the side.
  const QueltVirtualScreen* panel = QueltVirtualScreen::Instance.Get();
  if (!panel || !panel->Panel()) return eye.ToScreen(place);
  const Node& sheet = panel->Panel()->node();
  const Vector3 from = eye.node().position(), way = place - from;
  const float ahead = Dot(way, sheet.forward());
  // Less than a centimetre ahead, the division below would give huge numbers or fail. The negative
  // z makes AreaOf skip the point.
  if (ahead < 0.01f) return {0, 0, -1};
  const Vector3 at =
      sheet.world().Inverse().Point(from + way * (Dot(sheet.position() - from, sheet.forward()) / ahead));
  // The panel has its origin in the middle, pixels count from a corner: hence half the size is
  // added.
  return {at.x + QueltVirtualScreen::PixelWidth / 2.0f, at.y + QueltVirtualScreen::PixelHeight / 2.0f, ahead};
}

std::vector<Vector3> CornersOf(const Bounds& box) {
  std::vector<Vector3> corners;
  // The three bits of the number choose between the low and the high side for x, y and z. Corner
  // 5, binary 101, has the high x, the low y and the high z.
  for (int corner = 0; corner < 8; ++corner)
    corners.push_back(
        {corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y, corner & 4 ? box.max.z : box.min.z});
  return corners;
}

// An upright frame around a person's body, turned to the eye. Their box is wider: it has room for swinging arms.
std::vector<Vector3> BodyOf(const Bounds& box, Vector3 eye) {
  constexpr float Shoulders = 0.25f;  // metres, from the middle
  const Vector3 middle = box.center(), half = box.size() * 0.5f, side = Cross(Up, middle - eye).Unit();
  // Half the width is the least of three: a box 1.2 m by 0.8 m wide has halves of 0.6 and 0.4, so
  // 0.25 wins and the frame is 0.5 m wide. The height stays that of the box.
  const Vector3 aside = side * std::min({half.x, half.z, Shoulders}), rise = Up * half.y;
  return {middle - aside - rise, middle + aside - rise, middle - aside + rise, middle + aside + rise};
}

// What lies before the eye, on the screen. Empty if all of it is behind.
Rect AreaOf(const Camera& eye, const std::vector<Vector3>& corners) {
  const Vector2 screen{static_cast<float>(UI::QueltScreen::Width()), static_cast<float>(UI::QueltScreen::Height())};
  // These start the wrong way round, so the first point before the eye replaces both.
  Vector2 least{screen}, most{};
  bool any = false;
  for (const Vector3& corner : corners) {
    const Vector3 point = OnScreen(eye, corner);
    if (point.z <= 0) continue;
    any = true;
    least = {std::min(least.x, point.x), std::min(least.y, point.y)};
    most = {std::max(most.x, point.x), std::max(most.y, point.y)};
  }
  if (!any) return {};
  least = {std::max(least.x, 0.0f), std::max(least.y, 0.0f)};
  // Cut to the screen: corners from x = -100 to 300 give x = 0 and a width of 300. What lies
  // wholly beside the screen would come out negative, so its size is raised to 0.
  most = {std::min(most.x, screen.x), std::min(most.y, screen.y)};
  return {least.x, least.y, std::max(most.x - least.x, 0.0f), std::max(most.y - least.y, 0.0f)};
}

// A lock of hair beside somebody who stands before them doesn't make a person a subject of the photo.
bool IsHiddenBy(const KitCamera::Subject& person, const KitCamera::Subject& one) {
  constexpr float Most = 0.85f;   // of its area
  constexpr float Behind = 0.3f;  // metres: what they wear or hold shows
  const Rect hidden = Common(person.area, one.area);
  const float size = hidden.width * hidden.height;
  // With 0.3 m between them, nobody hides themselves. The test for size keeps a subject without
  // area from counting as hidden, as 0 >= 0 would hold. An area of 5000 pixels is hidden from 4250
  // on.
  return person.distance + Behind < one.distance && size > 0 && size >= Most * one.area.width * one.area.height;
}

std::string Encode(const Pixels& picture) {
  // Takes the first quality whose file is small enough. At 40 the file is taken whatever its size,
  // so a large picture may still be over LargestFile.
  for (const int quality : {82, 70, 55, 40}) {
    const std::vector<uint8_t> jpeg = picture.EncodeJpeg(quality);
    if (jpeg.size() <= KitCamera::LargestFile || quality == 40) return {jpeg.begin(), jpeg.end()};
  }
  return {};
}

}  // namespace

void KitCamera::Open() {
  if (!QueltKit::HasTool(KitSettings::Camera)) return;
  // The camera is made on the first call and used again after that.
  if (!*instance) instance = Ref<KitCamera>(Make<KitCamera>("QueltKitCamera"));
  (*instance)->Begin();
}

std::string_view KitCamera::Tool() const { return KitSettings::Camera; }

void KitCamera::OnCreate() {
  Build();
  UI::QueltLoc::Changed().Listen(Action<>(this, [this] {
    // Clearing destroys the frames of the subjects as well; Build empties marks_ so that Mark
    // makes new ones.
    CreatorUI::Clear(node());
    Build();
  }));
}

void KitCamera::Opened() {
  quiet_->emplace(AllWindows);
  Quiet::Spare(*node().Get<::Canvas>());
  // A wearer's view isn't moved. distance_ then stays empty, and OnDisable has nothing to put
  // back.
  CameraOrbit* orbit = DeviceManager::IsHeadset() ? nullptr : CameraOrbit::Current();
  if (orbit) {
    distance_ = orbit->DesiredDistance();
    orbit->SetDesiredDistance(0);  // from the eyes
  }
  subjects_.clear();
  // The next Watch searches at once instead of waiting for the time left from before.
  nextFind_ = 0;
  Count();
}

void KitCamera::OnDisable() {
  KitFinder::OnDisable();
  quiet_->reset();
  if (distance_ && CameraOrbit::Current()) CameraOrbit::Current()->SetDesiredDistance(*distance_);
  // Without this, being disabled again without Opened in between would set an old distance over
  // the one the player has chosen since.
  distance_.reset();
}

// ---- its screen

void KitCamera::Build() {
  // What is built first lies lowest: the marks are under the bar, and the flash is over everything
  // built here.
  marks_.clear();
  Box& frame = Factory::Rect(node(), "Frame");
  constexpr float Gap = 12;  // to the buttons: its lower edge would run behind them
  // The bar grows from its foot, so just its height is scaled. Without growth the lower edge is at
  // 36 + 96 + 12 = 144, or at 100 on a mobile device.
  frame.Fill(120, BarFoot + BarHeight() * UI::QueltPhoneSize::Growth() + Gap, 120, 60);
  Border(frame, White.WithAlpha(0.7f), 2);
  layer_ = Factory::Rect(node(), "Marks");
  Factory::Stretch(*layer_);
  BuildBar();
  AddWayOut("kit.camera.close.tip");
  flash_ = Factory::Rect(node(), "Flash").node().Add<Image>([](Image& image) {
    image.SetColor({1, 1, 1, 0});
    // The flash covers the whole screen even while it is clear, and would otherwise catch each
    // press meant for the shutter.
    image.pointerTarget = false;
  });
  Factory::Stretch(flash_->box());
  // A rebuilt label is empty and a rebuilt shutter is enabled, so both are set again. This has to
  // come after BuildBar, which makes them.
  Count();
}

void KitCamera::BuildBar() {
  Image& plate = Factory::Panel(node(), "Bottom", ColorRole::Surface, 20);
  PlayPaper::Under(plate.node());
  plate.pointerTarget = false;
  plate.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, BarFoot});
  plate.box().SetSizeDelta({0, BarHeight()});
  plate.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  plate.node().SetLocalScale(One * UI::QueltPhoneSize::Growth());
  Factory::Row(plate, 28, {24, 24, 10, 10}, Align::MiddleCenter);
  auto words = [&](TextRole role, AlignX align) -> Label& {
    Label& label = CreatorUI::Words(plate, "", role);
    label.SetWrap(false).SetAlign(align, AlignY::Middle).pointerTarget = false;
    Factory::Size(label, -1, 30, 0);
    return label;
  };
  count_ = words(TextRole::BodyStrong, AlignX::Right);
  count_->node().name = "Count";
  // Whoever holds the screen in both hands has a thumb at its right edge.
  const bool atEdge = DeviceManager::IsMobile();
  constexpr float Size = 76;
  Node* holder = &plate.node();
  // Outside the plate, the shutter no longer gets the plate's scale and paper, so its holder is
  // given its own.
  if (atEdge) {
    Box& edge = Factory::Rect(node(), "Edge").SetAnchors({1, 0.5f}).SetPivot({1, 0.5f});
    edge.SetAnchoredPosition({-UI::QueltSharedHud::Corner(0).x, 0}).SetSize({Size, Size});
    holder = &edge.node();
    holder->SetLocalScale(One * UI::QueltPhoneSize::Growth());
    holder->Add<UI::QueltPaper>().window = true;
  }
  shutter_ = CreatorUI::IconButton(*holder, "Shutter", "photo_camera_lg", "kit.camera.shutter.tip",
                                   {this, &KitCamera::Shoot}, ControlSize::Large, ButtonVariant::Primary);
  Factory::Size(*shutter_, Size, Size, 0, 0);
  if (atEdge) Factory::Stretch(*shutter_->node().Get<Box>());
  Label& keys = words(TextRole::BodySmall, AlignX::Left).SetWrap(true);
  Factory::Size(keys, 260, atEdge ? 30.0f : 60.0f, 0);
  SayKeys(keys, "kit.camera.keys");
}

// Disabling the shutter stops its button, not Press, which calls Shoot directly. Shoot therefore
// checks the limit itself.
void KitCamera::Count() {
  const int taken = QueltKit::PhotosTaken(), limit = QueltKit::PhotoLimit();
  const bool full = taken >= limit;
  count_->SetText(QueltLoc::Get(full ? "kit.camera.full" : "kit.camera.count", {taken, limit}));
  count_->node().Get<UI::QueltThemedText>()->SetColor(full ? ColorRole::Warning : ColorRole::TextPrimary);
  shutter_->SetInteractable(!full);
}

// ---- what is before it

bool KitCamera::CanShow(const RuntimeMadeObject& thing) {
  constexpr std::array<std::string_view, 4> Unseen{"mytext", "mylight", "myaudio", "mycamera"};
  // A character counts whatever its type is; the other tests are for things.
  return thing.node().Get<QueltCharacter>() ||
         (!GuideTargets::IsRecord(thing) && !std::ranges::count(Unseen, thing.mytype));
}

std::vector<KitCamera::Subject> KitCamera::Find(const Camera& eye) {
  std::vector<Subject> found, people;
  const Vector3 from = eye.node().position();
  const Vector2 screen = eye.PixelSize();
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    if (!thing || thing->objectApiID.empty() || !thing->node().shown()) continue;
    const QueltCharacter* character = thing->node().Get<QueltCharacter>();
    Node* seen = TakenItem::Seen(thing->node());
    if (!seen || !CanShow(*thing)) continue;
    const Bounds area = QueltSight::DrawnArea(seen);
    if (area.size().Length() < 1e-5f) continue;
    // Measured to the nearest point of the box, not to its middle: a long wall 2 m away is in
    // reach though its middle may be 8 m off. From inside the box the distance is 0.
    if ((Min(Max(from, area.min), area.max) - from).Length() > Reach) continue;
    const Vector3 middle = eye.ToScreen(area.center());
    const Vector2 at{middle.x / screen.x, middle.y / screen.y};
    // Just the middle has to be in the inner part, from 20% to 80% both ways: on a picture 1000
    // pixels wide, from 200 to 800. A large thing may reach past the edges.
    if (middle.z <= 0 || at.x < Inner || at.x > 1 - Inner || at.y < Inner || at.y > 1 - Inner) continue;
    if (!QueltSight::Visible(seen, area)) continue;
    const Rect frame = AreaOf(eye, character ? BodyOf(area, from) : CornersOf(area));
    found.push_back({KitParts::SubjectOf(*thing), character ? character->Name() : ElementName::Shown(*thing), frame,
                     Distance(from, area.center())});
    if (character) people.push_back(found.back());
  }
  // people holds copies, so somebody who is erased here still hides what is behind them.
  std::erase_if(found, [&](const Subject& one) {
    return std::ranges::any_of(people, [&](const Subject& person) { return IsHiddenBy(person, one); });
  });
  std::ranges::stable_sort(found, std::greater(), [](const Subject& one) { return one.area.width * one.area.height; });
  // Cut after the hidden ones are gone, so they take no place from others. Subjects of equal area
  // keep the order in which they were found.
  if (found.size() > MostSubjects) found.resize(MostSubjects);
  return found;
}

void KitCamera::Watch() {
  const double now = Clock::RealTime();
  const Camera* eye = QueltViewer::Camera();
  if (eye && now >= nextFind_) {
    nextFind_ = now + FindEvery;
    subjects_ = Find(*eye);
  }
  // Runs in each frame, though the subjects change less often: names and the canvas scale can
  // change in between.
  Mark();
  if (light_ > 0) {
    // From 0.8, at 4 a second, the flash is gone after 0.2 seconds.
    light_ = std::max(light_ - 4 * Clock::RealDelta(), 0.0f);
    flash_->SetColor({1, 1, 1, light_});
  }
}

void KitCamera::Mark() {
  // Areas are in pixels, boxes in units of the canvas: at a scale of 1.5, pixel 600 is at 400. The
  // lower limit keeps the divisions below from failing at a scale of 0.
  const float scale = std::max(node().Get<::Canvas>()->Scale(), 0.01f);
  while (marks_.size() < subjects_.size()) {
    Box& mark = Factory::Rect(*layer_, "Subject");
    mark.SetAnchors({0, 0}).SetPivot({0, 0});
    mark.node().SetIndex(0);  // larger ones lie above: they are nearer
    Border(mark, Amber, 3);
    Plate(mark).node().parent()->Get<Box>()->SetAnchors({0, 1}).SetPivot({0, 1});
    marks_.emplace_back(mark);
  }
  std::vector<Rect> names;
  for (size_t i = 0; i < marks_.size(); ++i) {
    Box& mark = *marks_[i];
    // Frames are kept for later searches and just hidden when there are fewer subjects.
    mark.node().SetActive(i < subjects_.size());
    if (i >= subjects_.size()) continue;
    const Rect& area = subjects_[i].area;
    mark.SetAnchoredPosition({area.x / scale, area.y / scale}).SetSizeDelta({area.width / scale, area.height / scale});
    Label& name = *mark.node().Below<Label>();
    name.SetText(QueltLoc::Get("kit.camera.inFrame", {subjects_[i].name}));
    // Above it, or inside of what reaches up to the edge; beside the name of somebody who stands as close.
    constexpr float Gap = 6;
    // In a layer 720 high, a name on an area that ends at 700 would reach 734. It goes inside
    // then, from 666 to 700.
    const bool fits = area.top() / scale + PlateHeight <= layer_->height();
    Box& plate = *name.node().parent()->Get<Box>();
    Rect place{area.x / scale, area.top() / scale + (fits ? 0 : -PlateHeight), plate.width(), PlateHeight};
    for (const Rect& other : names) {
      // The largest subject comes first and keeps its place; a later name that would cover an
      // earlier one moves to the right of it.
      if (place.x < other.right() && place.right() > other.x && std::abs(place.y - other.y) < PlateHeight)
        place.x = other.right() + Gap;
    }
    names.push_back(place);
    // The plate hangs from the upper left corner of its frame, so the place is turned back into a
    // distance from there.
    plate.SetAnchoredPosition({place.x - area.x / scale, fits ? PlateHeight : 0});
  }
}

// ---- a photo

void KitCamera::Shoot() {
  // One photo at a time: the last one may still be read back or encoded.
  if (taking_) return;
  if (QueltKit::PhotosTaken() >= QueltKit::PhotoLimit())
    return UI::PlayNotice::ShowKey("kit.camera.fullToast", UI::ToastKind::Warning);
  const Camera* eye = QueltViewer::Camera();
  if (!eye) return;
  subjects_ = Find(*eye);  // what is there now, not a moment ago
  Take(subjects_).Forget();
}

// The list comes by value because this goes on after the caller has moved on, and Watch replaces
// subjects_ meanwhile.
Task<NotePhoto> KitCamera::Photograph(std::vector<Subject> subjects) {
  const Camera& eye = *QueltViewer::Camera();
  const Vector2 screen = eye.PixelSize();
  // Keeps the shape of the screen: 1920 by 1080 becomes 1280 by 720. The limit of 1 avoids
  // dividing by 0.
  const int height = Numbers::RoundToInt(screen.y * Width / std::max(screen.x, 1.0f));
  auto target = ::Make<RenderTarget>(Width, height, TargetOptions{.samples = 4});
  Node& place = Scenes::Kept().Add("Photo");
  place.SetLocalPose(eye.node().position(), eye.node().rotation(), One);
  place.Add<Camera>([&](Camera& shot) {
    shot.CopyFrom(eye);
    shot.SetTarget(target);
    shot.SetEnabled(false);  // it draws only this once
  });
  place.Get<Camera>()->Render();
  DestroyNow(place);
  // The notebook and the new entry are settled before the first wait, so the photo belongs to the
  // moment it was taken, whatever changes until the picture is ready.
  const KitNotebook::Place notebook = KitNotebook::PlaceNow();
  NotePhoto photo = QueltKit::NewPhoto();
  const std::shared_ptr<Pixels> pixels = co_await ReadBack(target);
  std::string jpeg;
  // Encoding leaves the main thread free. The copied pointer keeps the pixels alive until it is
  // done.
  if (pixels) jpeg = co_await Workers::Run([pixels] { return Encode(*pixels); });
  if (jpeg.empty()) co_return NotePhoto();
  for (const Subject& subject : subjects) {
    photo.subjects.push_back(subject.id);
    photo.names.push_back(subject.name);
  }
  // Keep comes first, because the next call moves the file away.
  KitPhotos::Keep(photo.id, jpeg);
  QueltKit::AddPhoto(notebook, photo, std::move(jpeg));
  co_return photo;
}

Task<> KitCamera::Take(std::vector<Subject> subjects) {
  taking_ = true;
  light_ = 0.8f;
  const NotePhoto photo = co_await Photograph(std::move(subjects));
  // Cleared before the test for failure, or one failed photo would block the shutter.
  taking_ = false;
  if (photo.id.empty()) co_return;
  ShowSaved(photo.names.empty() ? QueltLoc::Get("kit.photo.nothing")
                                : QueltLoc::Get("kit.photo.shows", {Text::Join(photo.names, "  ·  ")}),
            KitPhotos::Link(photo));
  Count();
}

// One aims at the next one already.
void KitCamera::ShowSaved(const std::string& words, const std::string& link) const {
  // The camera may have been closed while the photo was being made.
  if (!node().shown()) return;
  UI::PlayNotice::ShowPicture(QueltLoc::Get("kit.camera.saved"), words,
                              [&](Image& frame) { CreatorPicture::Show(frame, link, {.longest = 640}); });
}

}  // namespace Quelt::Creator
