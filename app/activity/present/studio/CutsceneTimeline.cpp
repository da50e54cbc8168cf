/*
 * Lays the clips of the film out in lanes under a ruler and turns presses on the ruler into
 * moments. Follow brings all of it in line with the editor's film: it rebuilds rows or ruler only
 * if what they were built from has changed, and reuses the boxes of the clips. Ticks, clips,
 * playhead and presses all convert through Scale, and the lanes begin exactly below the ruler's
 * zero, so that one second is at the same place everywhere. Presses go to the editor, and the
 * preview reports the time back through ShowTime.
 */
#include "app/activity/present/studio/CutsceneTimeline.h"

#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float RulerHeight = 26, Side = 14, Below = 10;
constexpr float LabelRoom = 34;  // that the number of a second needs

// Keeps the ticks few: a film of 30 s gets one every 2 s, which makes 16, and one of 600 s gets
// 61.
float TickStep(float length) { return length <= 20 ? 1 : length <= 45 ? 2 : length <= 120 ? 5 : 10; }

// Shows the moment that is pressed.
class Scrubber final : public Component, public DownHandler, public DragHandler {
 public:
  Ref<CutsceneEditor> editor;
  Ref<CutsceneTimeline> timeline;
  void OnPointerDown(PointerEvent& event) override { editor->ScrubTo(timeline->SecondsAt(event)); }
  // Dragging is the same as pressing again and again, so the picture follows the pointer.
  void OnDrag(PointerEvent& event) override { OnPointerDown(event); }
};

}  // namespace

CutsceneTimeline& CutsceneTimeline::Make(Node& parent, CutsceneEditor& editor) {
  Image& panel = Factory::Panel(parent, "Timeline", ColorRole::SurfaceSunken, 0);
  Factory::Column(panel, 0, {Side, Side, 6, Below});
  Factory::Size(panel, -1, -1, 1, 0);
  CutsceneTimeline& timeline = panel.node().Add<CutsceneTimeline>();
  timeline.editor_ = editor;

  Box& top = Factory::Rect(panel, "Top");
  Factory::Size(top, -1, RulerHeight, 1, 0);
  Box& ruler = Factory::Rect(top, "Ruler");
  ruler.Fill(LabelWidth, 0, 0, 0);
  // Invisible, but it is what the pointer hits: unlike the other images here it stays a pointer
  // target, and the Scrubber gets its presses through it.
  ruler.node().Add<Image>().SetColor({0, 0, 0, 0});
  ruler.node().Add<Scrubber>([&](Scrubber& scrubber) {
    scrubber.editor = editor;
    scrubber.timeline = timeline;
  });
  timeline.ruler_ = ruler;

  CreatorUI::List list = CreatorUI::Scroll(panel, "Lanes");
  auto& column = *list.content.node().Get<ColumnLayout>();
  column.SetSpacing(Between).SetPadding({});
  timeline.rows_ = list.content;
  timeline.view_ = list.view;

  // Over the ruler and all lanes.
  Box& over = Factory::Rect(panel, "Over");
  CreatorUI::Loose(over);
  // The left edge is that of the ruler: 14 of the panel's padding and 196 for the labels. The
  // playhead's position can therefore be seconds times Scale, with nothing added.
  over.Fill(Side + LabelWidth, Below, Side, 6);
  Box& playhead = Factory::Rect(over, "Playhead");
  playhead.SetAnchors({0, 0}, {0, 1}).SetPivot({0.5f, 0.5f}).SetSizeDelta({2, 0});
  playhead.node().Add<Image>([](Image& line) {
    line.pointerTarget = false;
    line.SetColor(CreatorUI::C(ColorRole::Accent));
  });
  Image& chip = Factory::Panel(playhead, "Time", ColorRole::Accent, 6);
  // Line, chip and number lie over the ruler and the lanes and would otherwise catch presses meant
  // for those.
  chip.pointerTarget = false;
  chip.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, 1}).SetSize({42, 21});
  Label& time = CreatorUI::Words(chip, "", TextRole::Caption, ColorRole::TextOnAccent);
  time.SetEvenDigits(true).SetBold(true).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle).pointerTarget = false;
  Factory::Stretch(time.box());
  timeline.time_ = time;
  timeline.playhead_ = playhead;
  return timeline;
}

// A film of 20 s on a ruler 600 wide gives 30 units a second. The lower bounds keep the result
// finite and above zero while the ruler has no width yet.
float CutsceneTimeline::Scale() const {
  return std::max(ruler_->width(), 1.0f) / std::max(editor_->film().length, 1.0f);
}

void CutsceneTimeline::SetMostHeight(float height) {
  most_ = height;
  SetHeight();
}

// At least 38 units, and more where a row for fingers needs it.
float CutsceneTimeline::LaneHeight() const {
  return std::max(38.0f, UI::QueltFingerSize::Millimetres(node(), UI::QueltFingerSize::Row));
}

void CutsceneTimeline::SetHeight() {
  // There is a gap between lanes but none after the last. With lanes 38 high, five need 5 * 42 - 4
  // = 206 and fit into the 264 that a most_ of 300 leaves. Seven need 290, so they get 264 and
  // scroll. One lane always stays in sight.
  const float lane = LaneHeight(), lanes = static_cast<float>(lanes_.size()) * (lane + Between) - Between;
  Factory::Size(*view_, -1, std::min(lanes, std::max(most_ - RulerHeight - Below, lane)), 1, 0);
}

void CutsceneTimeline::Follow(bool renamed) {
  const CutsceneBlock& film = editor_->film();
  std::vector<FilmLanes::Lane> lanes = FilmLanes::Of(film);
  if (lanes != lanes_) {
    lanes_ = std::move(lanes);
    BuildRows();
  }
  // Comes after BuildRows, which updates the layout, so the ruler's width is current here.
  if (film.length != ruled_ || ruler_->width() != wide_) BuildRuler();
  const float scale = Scale();
  Node* lane = nullptr;  // of the chosen clip
  for (size_t i = 0; i < lanes_.size(); ++i) {
    Row& row = built_[i];
    size_t count = 0;
    Node* chosen = nullptr;
    FilmLanes::Each(film, lanes_[i].key, [&](const auto& clip) {
      // Boxes belong to a place in the lane and not to a clip: the first box shows the first clip,
      // whichever that is now. New ones are made only when they run out.
      if (count == row.clips.size()) row.clips.emplace_back(TimelineClip::Make(row.lane->node(), *editor_));
      TimelineClip& box = *row.clips[count++];
      if (clip.id == editor_->selected()) chosen = &box.node();
      // A box that is being dragged is left alone, or it would be set back to the film's state
      // under the pointer.
      if (!box.IsDragged()) box.Show(clip, {scale, lanes_[i].colour, clip.id == editor_->selected()}, renamed);
    });
    while (row.clips.size() > count) {
      // Destroyed at once, because the count of children below must no longer include it.
      DestroyNow(row.clips.back()->node());
      row.clips.pop_back();
    }
    if (!chosen) continue;
    chosen->SetIndex(static_cast<int>(row.lane->node().children().size()) - 1);  // its handle over the next
    lane = row.whole.Get();
  }
  // Scrolls only when the choice has changed. Follow also runs on resizing and after edits, and
  // the creator's own scrolling should survive those.
  if (chosen_ == editor_->selected()) return;
  chosen_ = editor_->selected();
  if (!lane) return;
  // Rows and boxes may be new, and the view can only scroll to places that have been laid out.
  Layout::Update();
  view_->Show(lane->Need<Box>());
}

void CutsceneTimeline::BuildRows() {
  CreatorUI::Clear(*rows_);
  // These refer to the rows just cleared. AddRow fills the list in the order of lanes_, and Follow
  // relies on the same index in both.
  built_.clear();
  for (const FilmLanes::Lane& lane : lanes_) AddRow(lane);
  SetHeight();
  Layout::Update();
}

void CutsceneTimeline::AddRow(const FilmLanes::Lane& lane) {
  const float height = LaneHeight();
  Box& row = CreatorUI::Row(*rows_, "Row", 8, height);
  Box& label = CreatorUI::Row(row, "Label_" + lane.key, 8, height);
  // Together with the row's gap of 8 this makes LabelWidth, so the lane starts where the ruler
  // does.
  Factory::Size(label, LabelWidth - 8, height, 0);
  if (DeviceManager::IsMobile()) label.node().Get<RowLayout>()->SetPadding({0, 10, 0, 0});  // fingers miss short clips
  Image& icon = CreatorUI::Icon(label, lane.icon, 18);
  icon.SetColor(lane.mark);
  Factory::Size(icon, 18, 18, 0);
  Label& name = CreatorUI::Words(label, lane.name, TextRole::BodySmall);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // Without a minimum, a long name gives way to the button and ends in an ellipsis.
  Factory::Size(name, -1, 22, 1).SetMinWidth(0);
  // The key is copied into the handler, since `lane` is an element of lanes_, which Follow
  // replaces.
  CreatorUI::IconButton(label, "Add_" + lane.key, "add", "present.cutscene.addClip",
                        {this, [this, key = lane.key] { editor_->AddClip(key); }}, ControlSize::Small,
                        ButtonVariant::Ghost);
  Image& ground = Factory::Panel(row, "Lane_" + lane.key, ColorRole::Surface, 8);
  ground.pointerTarget = false;
  ground.node().Get<UI::QueltThemedImage>()->opacity = 0.7f;
  ground.node().Get<UI::QueltThemedImage>()->Apply();
  Factory::Size(ground, -1, height, 1);
  built_.push_back({row.node(), ground.box(), {}});
}

void CutsceneTimeline::BuildRuler() {
  // Length and width are kept so that Follow can tell when the ruler is out of date.
  ruled_ = editor_->film().length;
  wide_ = ruler_->width();
  CreatorUI::Clear(*ruler_);
  const float step = TickStep(ruled_), scale = Scale();
  float free = 0;
  // The small addition gives a film its last tick even if its length is a hair below a whole
  // second.
  for (float second = 0; second <= ruled_ + 0.001f; second += step) {
    Box& tick = Factory::Rect(*ruler_, "Tick");
    tick.SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetAnchoredPosition({second * scale, 0}).SetSizeDelta({1, -10});
    tick.node().Add<Image>([](Image& line) {
      line.pointerTarget = false;
      line.SetColor(CreatorUI::C(ColorRole::BorderStrong));
    });
    // The last one stands before its line.
    const float at = second * scale + (second * scale + LabelRoom > wide_ ? -17 : 5);
    // A label that would run into the one before is left out, though its tick stays. At 20 units a
    // second, the 0 stands at 5 and takes the room up to 34, so the 1 at 25 is dropped and the 2
    // at 45 is shown.
    if (at < free) continue;
    free = at + LabelRoom - 5;
    Label& words = CreatorUI::Words(*ruler_, Numbers::Format(second, "0"), TextRole::Caption, ColorRole::TextMuted);
    words.SetWrap(false).pointerTarget = false;
    words.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({at, 0}).SetSize({40, 20});
  }
}

void CutsceneTimeline::ShowTime(float seconds) {
  playhead_->SetAnchoredPosition({seconds * Scale(), 0});
  time_->SetText(UI::QueltNumbers::Say(seconds, "0.0"));
}

// Measured from the ruler's left edge: 150 units at 30 a second are 5 s. The result isn't limited
// to the film, so a drag beyond the edge gives less than 0 or more than the length; the preview's
// Seek clamps that. A pointer with no point on the ruler gives 0.
float CutsceneTimeline::SecondsAt(const PointerEvent& event) const {
  const std::optional<Vector2> point = event.PointOn(*ruler_);
  return point ? (point->x - ruler_->rect().x) / Scale() : 0;
}

}  // namespace Quelt::Creator
