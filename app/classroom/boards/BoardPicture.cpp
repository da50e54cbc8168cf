#include "app/classroom/boards/BoardPicture.h"

#include "app/classroom/boards/WhiteboardPainter.h"

namespace Quelt::Whiteboard {

namespace {

constexpr int Smallest = 16;     // texels along the shorter side
constexpr size_t ManyAreas = 8;  // more are painted as one
constexpr int SoftEdge = 3;      // texels

PixelRect PixelsOf(const Area& area, const RenderTarget& target) {
  const auto range = [](int from, int to, int texels) {
    const double scale = texels / WhiteboardStroke::Full;
    const int first = std::clamp(static_cast<int>(std::floor(from * scale)) - SoftEdge, 0, texels),
              last = std::clamp(static_cast<int>(std::ceil(to * scale)) + SoftEdge, 0, texels);
    return std::pair(first, last - first);
  };
  const auto [x, width] = range(area.left, area.right, target.width());
  const auto [y, height] = range(area.bottom, area.top, target.height());
  return {x, y, width, height};
}

}  // namespace

BoardPicture::BoardPicture(Vector2 size, int longest, const WhiteboardHistory& history) : history_(history) {
  const float side = std::max({size.x, size.y, 0.01f}), aspect = size.y > 0.0001f ? size.x / size.y : 1;
  across_ = size.x / side;
  up_ = size.y / side;
  const auto other = [&](float share) {
    return std::max(static_cast<int>(std::nearbyint(static_cast<float>(longest) * share)), Smallest);
  };
  target_ = aspect >= 1 ? WhiteboardPainter::CreateTarget(longest, other(1 / aspect))
                        : WhiteboardPainter::CreateTarget(other(aspect), longest);
}

void BoardPicture::Grow(const Own<WhiteboardStroke>& stroke, bool evenly, double now) {
  auto wet = std::ranges::find(wet_, stroke->Key(), [](const Wet& one) { return one.stroke->Key(); });
  if (wet == wet_.end()) wet = wet_.insert(wet_.end(), {stroke, 0, 0, -1, time_});
  wet->stroke = stroke;
  wet->before = wet->shown;
  wet->since = evenly ? now : -1;
}

void BoardPicture::Add(const Own<WhiteboardStroke>& stroke) {
  std::erase_if(wet_, [&](const Wet& one) { return one.stroke->Key() == stroke->Key(); });
  fresh_.push_back(stroke);
}

bool BoardPicture::IsGrowing(int64_t key) const {
  return std::ranges::any_of(wet_, [&](const Wet& one) { return one.stroke->Key() == key; });
}

// Points that come later are added to the picture, from the last one that is painted already.
void BoardPicture::Note(const Own<WhiteboardStroke>& stroke) {
  const size_t all = stroke->Points.size();
  if (!IsGrowing(stroke->Key())) wet_.push_back({stroke, all, all, -1, time_});
}

void BoardPicture::Again(const Area& area) {
  if (area.Empty() || all_) return;
  for (Area& known : again_) {
    if (known.Meets(area)) return known.Add(area);
  }
  again_.push_back(area);
  if (again_.size() <= ManyAreas) return;
  Area whole;
  for (const Area& one : again_) whole.Add(one);
  again_ = {whole};
}

void BoardPicture::AgainAll(const std::vector<Own<WhiteboardStroke>>& background) {
  all_ = true;
  again_.clear();
  PaintPaper(background);
}

void BoardPicture::PaintPaper(const std::vector<Own<WhiteboardStroke>>& background) {
  if (background.empty()) {
    paper_ = nullptr;
    return;
  }
  if (!paper_) paper_ = WhiteboardPainter::CreateTarget(target_->width(), target_->height());
  if (!WhiteboardPainter::Begin(*paper_)) return;
  WhiteboardPainter::Wipe();
  for (const Own<WhiteboardStroke>& stroke : background) WhiteboardPainter::Add(*stroke);
  WhiteboardPainter::End();
}

size_t BoardPicture::ShownOf(const WhiteboardStroke& stroke) const {
  for (const Wet& wet : wet_) {
    if (wet.stroke->Key() == stroke.Key()) return wet.shown;
  }
  return stroke.Points.size();
}

// Whatever dried while it was wet may lie on the wrong side of it.
void BoardPicture::Settle(const Wet& wet) {
  const Area own = wet.stroke->Covers(across_, up_);
  for (const Dry& other : dry_) {
    if (other.at > wet.begun && other.area.Meets(own)) Again(other.area.Shared(own));
  }
  dry_.push_back({++time_, own});
}

void BoardPicture::PaintAgain(const Area* area) {
  WhiteboardPainter::Only(area ? std::optional(PixelsOf(*area, *target_)) : std::nullopt);
  WhiteboardPainter::Wipe();
  for (const auto* lines : {&history_.Committed(), &history_.Posted()}) {
    for (const WhiteboardHistory::Line& line : *lines) {
      if (!area || line.area.Meets(*area)) WhiteboardPainter::Add(*line.stroke, 0, ShownOf(*line.stroke));
    }
  }
  for (const auto& [key, stroke] : history_.Open()) WhiteboardPainter::Add(*stroke, 0, ShownOf(*stroke));
}

bool BoardPicture::Paint(double now) {
  std::erase_if(wet_, [&](const Wet& wet) { return !history_.Holds(wet.stroke->Key()); });
  if (!WhiteboardPainter::Begin(*target_, paper_.Get())) return false;
  if (all_) {
    for (const auto& [key, stroke] : history_.Open()) Note(stroke);
    for (const WhiteboardHistory::Line& line : history_.Posted()) Note(line.stroke);
  }
  bool growing = false;
  for (Wet& wet : wet_) {
    const size_t all = wet.stroke->Points.size();
    const double share = wet.since < 0 ? 1 : std::clamp((now - wet.since) / GrowSeconds, 0.0, 1.0);
    const size_t shown =
        std::min(all, wet.before + static_cast<size_t>(std::ceil(static_cast<double>(all - wet.before) * share)));
    if (shown > wet.shown) {
      if (!all_) WhiteboardPainter::Add(*wet.stroke, wet.shown, shown);
      wet.shown = shown;
    }
    growing = growing || shown < all;
  }
  for (const Own<WhiteboardStroke>& stroke : fresh_) {
    if (!history_.Holds(stroke->Key())) continue;
    if (!all_) WhiteboardPainter::Add(*stroke);
    if (!wet_.empty()) dry_.push_back({++time_, stroke->Covers(across_, up_)});
  }
  fresh_.clear();
  std::erase_if(wet_, [&](const Wet& wet) {
    if (wet.shown < wet.stroke->Points.size() || !history_.Knows(wet.stroke->Key())) return false;
    Settle(wet);
    return true;
  });
  if (wet_.empty()) dry_.clear();
  if (std::exchange(all_, false)) {
    PaintAgain(nullptr);
    again_.clear();
  }
  for (const Area& area : again_) PaintAgain(&area);
  again_.clear();
  WhiteboardPainter::End();
  return growing;
}

}  // namespace Quelt::Whiteboard
