/*
 * Shows the texture of a WebPage in a box and passes pointer and keyboard input on to that page.
 * Every frame it tells the page whether it can be seen and fits the page's size to the box, while
 * `pictured` brings in new textures. Pointer places go through PlaceOf, which turns them into page
 * pixels, and fingers are split off by IsTouched before anything is sent as a mouse.
 */
#include "engine/web/PageView.h"

#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Seen.h"

PageView& PageView::Build(Node& node, WebPage& page) {
  // Transparent until ShowPicture has a texture to show.
  TextureImage& image = node.Add<TextureImage>([](TextureImage& made) { made.SetColor({1, 1, 1, 0}); });
  return node.Add<PageView>([&](PageView& made) {
    made.page_ = page;
    made.image_ = image;
    made.tinted = false;
    made.takesSelection = true;
  });
}

void PageView::OnEnable() {
  Control::OnEnable();
  if (!page_) return;
  page_->pictured.Listen(this, &PageView::ShowPicture);
  // A picture may have come before this view listened, and no event would tell of it again.
  ShowPicture();
}

void PageView::OnDisable() {
  Control::OnDisable();
  TellWhetherShown(false);
}

// Cheap to call every frame, as the page sends a command only when the value changes. A hidden
// view is silenced as well.
void PageView::TellWhetherShown(bool shown) {
  if (!page_) return;
  page_->SetSeen(shown);
  page_->SetHeard(shown);
}

void PageView::ShowPicture() {
  if (!image_) return;
  const Own<Texture>& picture = page_->picture();
  if (picture) image_->SetTexture(picture);
  image_->SetColor({1, 1, 1, picture ? 1.0f : 0.0f});
}

// A window that is closed only switches its canvas off. The page is as large as its box, so that its letters are sharp.
void PageView::OnFrame() {
  TellWhetherShown(image_ && IsSeen(*image_));
  const Vector2 size = node().Get<Box>()->rect().size();
  // Below 16 pixels the page keeps its former size; SetSize would not go lower either. `fitted_`
  // saves sending the same size every frame.
  if (!page_ || size.x < 16 || size.y < 16 || size == fitted_) return;
  fitted_ = size;
  page_->SetSize(static_cast<int>(size.x), static_cast<int>(size.y));
}

// ---- mouse and fingers

std::optional<Vector2> PageView::PlaceOf(const PointerEvent& event) const {
  const Box& box = *node().Get<Box>();
  const auto point = event.PointOn(box);
  if (!point || !page_) return {};
  const Rect area = box.rect();
  // The box counts upwards and the page downwards. With the box's top at 200 and a height of 400,
  // a point at 100 lies a quarter of the way down: row 200 of a page 800 high.
  return Vector2{(point->x - area.x) / area.width * static_cast<float>(page_->width()),
                 (area.top() - point->y) / area.height * static_cast<float>(page_->height())};
}

namespace {
WebPage::Button ButtonOf(const PointerEvent& event) {
  return event.button == PointerEvent::Right    ? WebPage::Right
         : event.button == PointerEvent::Middle ? WebPage::Middle
                                                : WebPage::Left;
}
}  // namespace

// Pages know fingers: there they scroll, and don't select what they move over as a mouse does.
bool PageView::IsTouched(const PointerEvent& event, WebPage::Finger what) {
  // True means that the event is a finger's and is dealt with, so the caller must not send it as a
  // mouse too.
  if (event.kind != PointerEvent::Touch) return false;
  const bool presses = event.pressed.Get() == &node();
  // Moves of a finger that doesn't press this node are swallowed. Its end still goes out, but as
  // Cancels, so that the page lets go of the finger without taking it for a tap.
  if (!presses && what != WebPage::Finger::Ends) return true;
  if (const auto place = PlaceOf(event)) page_->Touch(event.id, *place, presses ? what : WebPage::Finger::Cancels);
  return true;
}

void PageView::OnPointerMove(PointerEvent& event) {
  if (IsTouched(event, WebPage::Finger::Moves)) return;
  if (const auto place = PlaceOf(event)) page_->Point(*place);
}

void PageView::OnPointerDown(PointerEvent& event) {
  Control::OnPointerDown(event);
  if (IsTouched(event, WebPage::Finger::Begins)) return;
  if (const auto place = PlaceOf(event)) page_->Press(*place, ButtonOf(event), true, std::max(event.clicks, 1));
}

void PageView::OnPointerUp(PointerEvent& event) {
  Control::OnPointerUp(event);
  if (IsTouched(event, WebPage::Finger::Ends)) return;
  if (const auto place = PlaceOf(event)) page_->Press(*place, ButtonOf(event), false);
}

void PageView::OnPointerExit(PointerEvent& event) {
  Control::OnPointerExit(event);
  if (page_) page_->Leave();
}

void PageView::OnPointerScroll(PointerEvent& event) {
  if (const auto place = PlaceOf(event)) page_->Scroll(*place, event.scroll);
}

// ---- the keyboard

void PageView::OnKeys(bool& taken) {
  constexpr std::pair<Key, std::string_view> Named[] = {
      {Key::Enter, "Enter"},      {Key::PadEnter, "Enter"}, {Key::Tab, "Tab"},     {Key::Backspace, "Backspace"},
      {Key::Delete, "Delete"},    {Key::Left, "Left"},      {Key::Right, "Right"}, {Key::Up, "Up"},
      {Key::Down, "Down"},        {Key::Home, "Home"},      {Key::End, "End"},     {Key::PageUp, "PageUp"},
      {Key::PageDown, "PageDown"}};
  if (!page_) return;
  // Claimed before the strokes are looked at, so that keys without a name here are taken from the
  // rest as well.
  taken = true;
  for (size_t i = 0; i < Keyboard::Strokes().size(); ++i) {
    const Keyboard::Stroke stroke = Keyboard::Strokes()[i];
    if (!stroke.text.empty()) {
      page_->Type(stroke.text);
      continue;
    }
    // The page hears of Escape first, then the view gives up the selection. Later strokes of the
    // same frame are not sent.
    if (stroke.key == Key::Escape) {
      page_->Strike("Escape", false, false, false);
      Keyboard::Take(Key::Escape);
      if (EventSystem* system = EventSystem::Current()) system->Select(nullptr);
      return;
    }
    const auto known = std::ranges::find(Named, stroke.key, &std::pair<Key, std::string_view>::first);
    if (known != std::end(Named)) {
      page_->Strike(known->second, stroke.shift, stroke.control, stroke.alt);
    } else if (stroke.control) {
      // Shortcuts such as control with "c" go by the printed label in lower case. Labels longer
      // than one character are dropped.
      if (const std::string printed = Text::Lower(Keyboard::Label(stroke.key)); Text::Length(printed) == 1)
        page_->Strike(printed, stroke.shift, true, stroke.alt);
    }
  }
}
