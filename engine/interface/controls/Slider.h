#pragma once
#include "engine/interface/controls/Control.h"

class ScrollView;

// Which way a value grows along a track.
enum class Along : uint8_t { LeftToRight, RightToLeft, BottomToTop, TopToBottom };
inline int AxisOf(Along along) { return along >= Along::BottomToTop; }
inline bool Backwards(Along along) { return along == Along::RightToLeft || along == Along::TopToBottom; }

// The base of sliders and scrollbars: a handle that is dragged through its parent, the track.
class TrackControl : public Control, public DragReadyHandler, public DragHandler {
 public:
  Along along() const { return along_; }
  Box* handle() const { return handle_.Get(); }
  void SetAlong(Along along);
  void SetHandle(Box* handle);

  void OnEnable() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override { event.useThreshold = false; }
  void OnDrag(PointerEvent& event) override;

 protected:
  virtual void Show() = 0;
  virtual Box* Track() const;
  // Wants the handle's middle, or its fill's end, at this share of the track.
  virtual void MoveTo(float share) = 0;

 private:
  std::optional<float> PointedAt(const PointerEvent& event) const;  // along the track, in units
  Along along_ = Along::LeftToRight;
  Ref<Box> handle_;
  Live<float> grab_;  // how far from the handle's middle it was taken
};

// A number within a range. The arrows along its track change it by a step, the page keys by several. In a list that
// scrolls across it, a finger changes nothing before it is known that it doesn't scroll.
class Slider : public TrackControl,
               public KeysHandler,
               public DragBeginHandler,
               public DragEndHandler,
               public DragCancelHandler {
 public:
  Event<float> changed;
  float value() const { return value_; }
  float min() const { return min_; }
  float max() const { return max_; }
  bool whole() const { return whole_; }
  void SetValue(float value);
  void SetQuietly(float value);  // without raising the event
  void LetGoAt(float value);     // as if it had been dragged there
  void SetRange(float min, float max, bool whole = false);
  float share() const { return max_ > min_ ? (value_ - min_) / (max_ - min_) : 0; }
  void SetShare(float share) { SetValue(Lerp(min_, max_, share)); }
  Box* fill() const { return fill_.Get(); }
  void SetFill(Box* fill);  // grows from the track's beginning
  void OnKeys(bool& taken) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;

 protected:
  void Show() override;
  Box* Track() const override;
  void MoveTo(float share) override { SetShare(Clamp01(share)); }

 private:
  enum class Finger : uint8_t { None, Waits, Scrolls };
  float Fit(float value) const;
  ScrollView* ListAcross() const;
  Live<Finger> finger_;
  Live<Ref<ScrollView>> list_;
  Ref<Box> fill_;
  float value_ = 0, min_ = 0, max_ = 1;
  Live<float> before_;  // the press
  bool whole_ = false;
};

// Shows which part of something longer is seen, and moves it.
class Scrollbar : public TrackControl {
 public:
  Event<float> changed;
  float shortest = 16;  // units that the handle keeps, however long the whole is
  Scrollbar() { forKeys = false; }

  float value() const { return value_; }  // 0 to 1
  float size() const { return size_; }    // the share that is seen
  void SetValue(float value);
  void SetQuietly(float value);
  void SetSize(float size);

 protected:
  void Show() override;
  void MoveTo(float share) override;

 private:
  float HandleShare() const;
  float value_ = 0, size_ = 0.2f;
};
