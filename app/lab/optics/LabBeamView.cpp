#include "app/lab/optics/LabBeamView.h"

#include "base/PerRun.h"

namespace Quelt::Interactables {

namespace {

constexpr float SeenFromAfar = 0.0015f;  // the least width of a beam for each metre to it
constexpr float NormalReach = 0.035f;    // metres; of the line that stands on a surface, to either side

// One for all beams.
Own<Material> BeamMaterial() {
  static PerRun<Own<Material>> shared;
  if (!*shared) {
    shared = Material::Of("Sprites/Default");
    (*shared)->name = "LabBeam";
  }
  return *shared;
}

// Faint light would vanish on a white bench if it were shown as faint as it is.
float Shown(float intensity) { return std::sqrt(Clamp01(intensity)); }

}  // namespace

LabBeamView& LabBeamView::Build(Node& laser) {
  Node& host = laser.AddChild("Beam");
  return host.Add<LabBeamView>([&](LabBeamView& view) {
    view.lines_ = host.Add<BeamLines>([](BeamLines& lines) {
      lines.SetMaterial(BeamMaterial());
      lines.order = 1;  // over glass
    });
  });
}

void LabBeamView::Hide() {
  if (lines_->lines().empty()) return;
  next_->clear();
  lines_->SetLines(*next_);
}

void LabBeamView::Show(const BeamPaths& paths, const Color& tint, float width) {
  next_->clear();
  for (const BeamPaths::Segment& piece : paths.segments) {
    const float shown = Shown(piece.intensity);
    next_->push_back({piece.a, piece.b, tint.WithAlpha(0.45f * shown), width * 4, SeenFromAfar * 3, true});
  }
  for (const BeamPaths::Segment& piece : paths.segments) {
    const float shown = Shown(piece.intensity);
    const Color core = Lerp(tint, {1, 1, 1, 1}, 0.45f * piece.intensity);  // bright light looks white in its middle
    next_->push_back({piece.a, piece.b, core.WithAlpha(shown), width * (0.6f + 0.4f * piece.intensity), SeenFromAfar});
  }
  for (const BeamPaths::Mark& mark : paths.marks) {
    if (!mark.show) continue;
    const Vector3 from = mark.point - mark.normal * NormalReach, to = mark.point + mark.normal * NormalReach;
    next_->push_back({from, to, {0.1f, 0.15f, 0.2f, 0.5f}, 0.002f, 0, true});  // it would vanish on a white bench
    next_->push_back({from, to, {1, 1, 1, 0.7f}, 0.0008f});
  }
  lines_->SetLines(*next_);
}

}  // namespace Quelt::Interactables
