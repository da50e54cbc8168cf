/*
 * Builds a thermometer and lets it read the glass in which its tip is. On slow ticks Check looks
 * for that glass and hands it to Enter, which keeps the glass's HasThermometer flag and the area
 * for pointing up to date. OnFrame then lets the drawn column follow the temperature slowly, and
 * rests when it has caught up; the readout gives the true value at once.
 */
#include "app/lab/devices/LabThermometer.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/devices/InstrumentPlan.h"
#include "app/space/nodes/ElementText.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {
constexpr float RoomTemperature = 20, Coldest = -10, Span = 120;  // °C: the scale is 0 to 110, and a little more
constexpr float Bottom = 0.02f, Height = 0.22f;                   // metres: of the column, when it is full
constexpr float Length = 0.296f, Wide = 0.02f;                    // metres: where one can point at it

// Beside each long line of the scale, on the side from which one reads it.
void AddNumbers(Node& root) {
  constexpr float Finer = 0.1f;
  for (int degrees = 0; degrees <= 100; degrees += 20) {
    Node& holder = root.AddChild("Number");
    // 20 °C is 30 above the coldest, a quarter of the span: 0.02 + 0.055 = 0.075 m up.
    const float up = Bottom + (static_cast<float>(degrees) - Coldest) / Span * Height;
    holder.SetLocalPose({0.0138f, up, -0.004f}, {}, One * Finer);
    ElementText& words = ElementText::Build(holder);
    // Divided by the holder's scale, so the numbers still come out 0.1 in size.
    words.SetSize(0.1f / Finer);
    words.SetColor({0.12f, 0.16f, 0.22f, 1});
    words.SetText(std::to_string(degrees));
  }
}

}  // namespace

void LabThermometer::Build(Node& root) {
  DrawnPlan& plan = InstrumentPlan();
  plan.Hang(root, "thermometer");
  Node& column = plan.Hang(root, "thermometer column");
  column.name = "_Column";
  // Starts at room temperature.
  column.SetLocalPose({0, Bottom, -0.0005f}, {}, {1, (RoomTemperature - Coldest) / Span * Height, 1});
  AddNumbers(root);
  Node& tip = root.AddChild("_Tip");
  tip.SetLocalPosition({0, 0.008f, 0});
  root.Add<Collider>([](Collider& box) { box.SetBox(Up * (Length / 2), {Wide, Length, Wide}); });
  root.Add<LabThermometer>([&](LabThermometer& made) {
    made.column = column;
    made.tip = tip;
  });
}

void LabThermometer::Boot() {
  LabRunner::SlowTicks->Listen([] {
    for (LabThermometer* one : Present()) one->Check();
  });
}

// Outside any glass it reads the room.
float LabThermometer::Degrees() const { return *inside_ ? (*inside_)->Temperature() : RoomTemperature; }

void LabThermometer::Readouts(std::vector<Reading>& into) {
  into.push_back({"lab.read.temp", [this] { return UI::QueltNumbers::Say(Degrees(), "0.0") + " °C"; }});
}

// Frees the glass's flag, which a hidden thermometer would otherwise keep set.
void LabThermometer::OnHidden() { Enter(nullptr); }

void LabThermometer::Enter(LabContainer* glass) {
  // `stands_` is kept besides the Ref, because a glass that is gone leaves the Ref empty: only
  // `stands_` then shows that the area still has to grow back to full length.
  if (std::exchange(*stands_, glass != nullptr) == (glass != nullptr) && *inside_ == glass) return;
  if (*inside_) (*inside_)->HasThermometer = false;
  inside_ = Ref<LabContainer>(glass);
  if (glass) glass->HasThermometer = true;
  // Whoever points at the glass means the glass.
  auto* area = node().Get<Collider>();
  if (!area) return;
  // The height of the glass's mouth in the thermometer's own coordinates.
  const float rim = glass ? node().world().Inverse().Point(glass->Mouth()).y : 0;
  // At least the top fifth stays within reach of a pointer. With the rim at 0.12 m the box goes
  // from there to 0.296 m, so its centre is at 0.208 m.
  const float from = std::clamp(rim, 0.0f, 0.8f * Length);
  area->SetBox(Up * ((from + Length) / 2), {Wide, Length - from, Wide});
}

void LabThermometer::Check() {
  const Vector3 point = tip ? tip->position() : node().position();
  const auto& glasses = LabContainer::Present();
  const auto found = std::ranges::find_if(glasses, [&](const LabContainer* one) { return one->Inside(point); });
  Enter(found == glasses.end() ? nullptr : *found);
  if (*inside_) (*inside_)->HasThermometer = true;  // another one may have been taken out of it
  // The glass may have warmed or cooled while the column rested.
  if (Degrees() != *shown_) Wake();
}

void LabThermometer::OnFrame() {
  constexpr float Speed = 8;  // degrees a second
  const float most = Speed * Clock::Delta();
  // From 20 to 80 °C the column takes 7.5 seconds.
  shown_ = *shown_ + std::clamp(Degrees() - *shown_, -most, most);
  // Never quite zero, so the column's scale doesn't collapse at or below the coldest mark.
  if (column) column->SetLocalScale({1, std::max(Clamp01((*shown_ - Coldest) / Span), 0.001f) * Height, 1});
  if (Degrees() == *shown_) Rest();
}

}  // namespace Quelt::Interactables
