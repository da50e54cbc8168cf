/*
 * Shows one page of a document in a scroll view and handles its zoom, wheel, pinches and swipes.
 * Show starts Draw, which waits until the page is prepared, swaps it in and lets Fit choose the
 * scale; a later Show or Say raises `drawing_`, so that an older Draw gives up. Fit sets the size
 * of page and content, and Clamp keeps the place within it, so zooming calls them in that order.
 * OnLateFrame notes how far down the page has been in view.
 */
#include "app/activity/documents/DocPaper.h"

#include "app/interface/panels/CreatorUI.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

DocPaper& DocPaper::Build(Node& parent) {
  ScrollView& scroll = Factory::ScrollView(parent, "PageScroll", true);
  Factory::Size(scroll, -1, -1, 1, 1).SetMinWidth(10);
  scroll.vertical = true;
  scroll.sensitivity = 0;  // see OnPointerScroll
  Node& content = *scroll.content();
  // Fit sets the content's size itself; a layout group or fitter left here would set it too.
  if (auto* group = content.Get<LayoutGroup>()) DestroyNow(*group);
  if (auto* fitter = content.Get<ContentFitter>()) DestroyNow(*fitter);
  // Anchored at the upper middle: x is 0 when centred, and y grows as one moves down the page.
  // Clamp and ZoomAt count on this.
  scroll.content()->SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, 0});
  DocPaper& paper = scroll.node().Add<DocPaper>();
  paper.scroll_ = Ref(scroll);
  paper.host_ = Ref(Factory::Rect(content, "PageHost"));
  Box& message = Factory::Rect(scroll, "Message");
  CreatorUI::Loose(message);
  Factory::Stretch(message);
  Factory::Column(message, 0, {}, Align::MiddleCenter);
  paper.message_ = Ref(message);
  return paper;
}

void DocPaper::Say(const char* icon, const char* titleKey, const char* lineKey) {
  // A Draw that still waits sees the new number and leaves the message alone.
  ++drawing_;
  view_ = nullptr;
  page_ = nullptr;
  CreatorUI::Clear(*host_);
  CreatorUI::Clear(*message_);
  CreatorUI::EmptyState(*message_, icon, titleKey, lineKey, 300);
}

void DocPaper::Show(const DocPages::View& view, int page, const std::string& highlight, std::optional<float> from) {
  Draw(view, page, highlight, from).Forget();
}

Task<> DocPaper::Draw(DocPages::View view, int page, std::string highlight, std::optional<float> from) {
  const int drawing = ++drawing_;
  // The paper may be destroyed during the wait, so this is tested before any member is read again.
  const Ref<DocPaper> self(*this);
  const Task<> ready = DocPages::Prepare(view, page);
  if (!ready.Done() && view_ && view_->reference != view->reference) {  // a page stays until the next one of its own
    CreatorUI::Clear(*host_);
    view_ = nullptr;
    page_ = nullptr;
  }
  co_await ready;
  if (!self || drawing != drawing_) co_return;
  // The words of a PDF bring another view of the same page.
  const bool same = !std::exchange(anew_, false) && view_ && view_->reference == view->reference && number_ == page;
  view_ = view;
  number_ = page;
  CreatorUI::Clear(*message_);
  host_->SetSize({DocPages::PageWidth, view->PageHeight(page)});
  Box& drawn = DocPages::Draw(*host_, view, page, {.highlight = highlight});
  CreatorUI::Loose(Factory::Outline(drawn, "Edge", UI::ColorRole::Border, 12)).node().Get<Box>()->Fill();
  page_ = Ref(drawn);
  drawn.resized.Listen(this, &DocPaper::Refit);
  Fit(!same);
  if (!from) co_return;
  // AtMark is -1 and no share, so it has to be caught before the calculation below.
  if (*from == AtMark) co_return ShowMarked();
  // Needs the scale that Fit has just set. Half way down a page of 900 is 450 - 40 = 410, and at
  // scale 1.2 the content moves to 492.
  const float down = *from * drawn.height() - DocPages::Margin;
  Clamp({scroll_->content()->anchoredPosition().x, down * host_->node().localScale().y});
}

// They may stand below the window.
void DocPaper::ShowMarked() {
  // The labels are new; without a layout pass their places wouldn't be known yet. If none has a
  // mark, the place stays.
  Layout::Rebuild(*page_);
  for (::Label* words : page_->node().AllBelow<::Label>()) {
    if (words->text().find(DocPages::Mark) != std::string::npos) return scroll_->Show(words->box(), Edge);
  }
}

void DocPaper::Fit(bool toTop) {
  if (toTop) seenTo_ = 0;  // also when its window finds its size: more of the page may have been in view before
  const Box* viewport = scroll_ ? scroll_->viewport() : nullptr;
  if (!viewport || !page_) return;
  const float w = viewport->width(), h = viewport->height(), height = page_->height();
  // The window has no real size yet; OnResized calls again when it has.
  if (w < 10 || h < 10) return;
  host_->SetSize({DocPages::PageWidth, height});
  // A page that can be read as a whole is; others are as wide as the window.
  const float across = (w - Edge) / DocPages::PageWidth, down = (h - Edge) / height;
  // In a window of 1000 by 800, across is 968 / 640 = 1.51, so the base starts at 1.5. An upright
  // page of 905 would be 1357 high, more than 768, and goes on below. A landscape one of 453 would
  // be 679 high, and is shown whole at 1.51.
  float base = std::min(across, 1.5f);
  goesOn_ = base * height >= h - Edge;
  if (!goesOn_) base = std::min(across, down);
  const float scale = std::max(base * zoom_, 0.2f);
  host_->node().SetLocalScale({scale, scale, scale});
  // Never smaller than the window, so Clamp has no room to move a page that fits.
  scroll_->content()->SetSize({std::max(w, DocPages::PageWidth * scale + Edge), std::max(h, height * scale + Edge)});
  if (toTop) Clamp({0, 0});
  constexpr float Sharp = 1800;  // pixels that a page's picture can fill
  const ::Canvas* canvas = Canvas::Of(node());
  if (canvas && std::max(height, DocPages::PageWidth) * scale * canvas->Scale() > Sharp)
    DocPages::Sharpen(*page_, view_, number_);
}

void DocPaper::Scroll(int lines) {
  constexpr float Line = 64;
  if (page_) Clamp(scroll_->content()->anchoredPosition() + Vector2{0, Line * static_cast<float>(lines)});
}

// `above` is the free strip over the page. With content 1389 high, a page of 1357 and a window of
// 800, the strip is 16 and the top position shows 784 / 1357, about 0.58. The share only grows
// until Fit goes to the top again.
void DocPaper::OnLateFrame() {
  if (!page_) return;
  const Box& content = *scroll_->content();
  const float page = page_->height() * host_->node().localScale().y, above = (content.height() - page) / 2;
  const float down = content.anchoredPosition().y + scroll_->viewport()->height() - above;
  if (page > 1) seenTo_ = std::max(seenTo_, Clamp01(down / page));
}

void DocPaper::Clamp(Vector2 place) {
  const Vector2 content = scroll_->content()->size(), seen = scroll_->viewport()->size();
  const float aside = std::max(0.0f, (content.x - seen.x) / 2), down = std::max(0.0f, content.y - seen.y);
  // Stops movement that is still running, which could carry the content on from the place set
  // here.
  scroll_->Stop();
  scroll_->content()->SetAnchoredPosition({std::clamp(place.x, -aside, aside), std::clamp(place.y, 0.0f, down)});
}

void DocPaper::ZoomAt(float factor, std::optional<Vector2> focus) {
  const float zoom = std::clamp(zoom_ * factor, SmallestZoom, LargestZoom);
  if (std::abs(zoom - zoom_) < 1e-5f || !page_) return;
  zoom_ = zoom;
  Box& content = *scroll_->content();
  // Without a focus the middle of the window is held; y is negative below its upper edge.
  const Vector2 at = focus.value_or(Vector2{0, -scroll_->viewport()->height() / 2});
  const Vector2 place = content.anchoredPosition(), before = content.size();
  // The point under the pointer stays there while the paper grows.
  const float across = (at.x - place.x) / before.x, down = (place.y - at.y) / before.y;
  Fit(false);
  const Vector2 after = content.size();
  Clamp({at.x - across * after.x, down * after.y + at.y});
}

// From the upper middle of the viewport.
std::optional<Vector2> DocPaper::Seen(Vector2 pixel, const ::View* view) const {
  const Box& viewport = *scroll_->viewport();
  const std::optional<Vector2> at = viewport.PointAt(pixel, view);
  if (!at) return {};
  // y is 0 at the upper edge and negative below it, as ZoomAt expects.
  return Vector2{at->x - viewport.rect().x - viewport.width() / 2, at->y - viewport.rect().y - viewport.height()};
}

void DocPaper::OnPointerScroll(PointerEvent& event) {
  constexpr float Step = 1.15f, Notch = 90;  // the latter in units
  if (std::abs(event.scroll.y) < 0.01f) return;
  if (goesOn_ && !Keyboard::Control() && !Keyboard::Meta())
    return Clamp(scroll_->content()->anchoredPosition() - Vector2{0, event.scroll.y * Notch});
  // One step in and one out cancel each other, except at the limits of the zoom.
  ZoomAt(event.scroll.y > 0 ? Step : 1 / Step, Seen(event.position, event.view()));
}

void DocPaper::OnDragBegin(PointerEvent& event) { fingers_.push_back(Ref(event)); }

void DocPaper::OnDrag(PointerEvent& event) {
  const auto other = std::ranges::find_if(fingers_, [&](const auto& one) { return one && !(one == &event); });
  // With one finger there is nothing to do here: the scroll view moves the page.
  if (other == fingers_.end()) return;
  // At the first pinch the scroll view's own drag is ended, or it would move the page while ZoomAt
  // places it.
  if (!std::exchange(pinches_, true)) scroll_->OnDragEnd(**other);
  const Vector2 held = (*other)->position, before = event.position - event.delta;
  const float was = (before - held).Length(), now = (event.position - held).Length();
  // Each event brings the change of one finger against the other: from 200 to 220 apart is a
  // factor of 1.1. Fingers that almost touch are left out, as the quotient would leap.
  if (was > 1) ZoomAt(now / was, Seen((event.position + held) / 2, event.pressView()));
}

void DocPaper::OnDragEnd(PointerEvent& event) {
  constexpr float Shortest = 80, Flatness = 1.5f, ZoomedIn = 1.05f;
  std::erase_if(fingers_, [&](const auto& one) { return !one || one == &event; });
  // The end of a pinch never counts as a swipe, not even for the last finger.
  if (pinches_) {
    pinches_ = !fingers_.empty();
    return;
  }
  const Vector2 moved = event.position - event.pressPosition;
  // A move of (-120, 60) turns to the next page, as 120 is more than 80 and than 1.5 * 60. With 90
  // upwards it doesn't. On an enlarged page a drag only moves it.
  if (zoom_ > ZoomedIn || std::abs(moved.x) < Shortest || std::abs(moved.x) < Flatness * std::abs(moved.y)) return;
  Swiped(moved.x < 0 ? 1 : -1);
}

}  // namespace Quelt::Creator
