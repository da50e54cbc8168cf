#pragma once
#include "app/activity/documents/DocPages.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

// The page that one reads. Buttons and two fingers enlarge it, a drag moves it, and a swipe turns it. The wheel moves a
// page that is longer than the window, and enlarges one that is seen as a whole; with Ctrl it always enlarges.
class DocPaper final : public Component,
                       public ScrollHandler,
                       public DragBeginHandler,
                       public DragHandler,
                       public DragEndHandler,
                       public SizeHandler {
 public:
  static constexpr float SmallestZoom = 0.6f, LargestZoom = 4, Edge = 32;
  static DocPaper& Build(Node& parent);
  Event<int> Swiped;  // by 1 or -1 page

  // The page that was seen stays until the new one can be drawn. `from`: so far down the page one sees it then, a share
  // of it.
  static constexpr float AtMark = -1;  // where the first marked words are
  void Show(const DocPages::View& view, int page, const std::string& highlight, std::optional<float> from = {});
  void Say(const char* icon, const char* titleKey, const char* lineKey);  // in place of a page
  float zoom() const { return zoom_; }
  void StartOver() {  // the next page is seen from its top, in its usual size
    zoom_ = 1;
    anew_ = true;
  }
  void ZoomAt(float factor, std::optional<Vector2> focus = {});  // a point of the viewport, from its upper middle

  void Scroll(int lines);                   // downwards
  float SeenTo() const { return seenTo_; }  // how far down the page has been in view: a share of it

  void OnLateFrame() override;
  void OnResized() override { Fit(true); }
  void OnPointerScroll(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;

 private:
  Task<> Draw(DocPages::View view, int page, std::string highlight, std::optional<float> from);
  void ShowMarked();
  std::optional<Vector2> Seen(Vector2 pixel, const ::View* view) const;
  void Fit(bool toTop);
  void Clamp(Vector2 place);
  void Refit() { Fit(true); }

  Ref<ScrollView> scroll_;
  Ref<Box> host_, page_, message_;
  DocPages::View view_;
  int number_ = 1, drawing_ = 0;
  float zoom_ = 1;
  float seenTo_ = 0;
  bool anew_ = false;
  bool goesOn_ = false;  // below the window, before anybody enlarges it
  std::vector<Ref<PointerEvent>> fingers_;
  bool pinches_ = false;  // until all of them are lifted
};

}  // namespace Quelt::Creator
