/*
 * Assembles a hot plate from drawn parts and moves its temperature towards the target, or towards
 * room temperature when it is off. Warm keeps an exact temperature on the deciding device and
 * writes a rounded one into the lab's state. What the readout, the glow and the display show comes
 * from that shared value through PlateTemp, so devices agree without working it out themselves.
 * OnLab redraws knob, lamp and plate after a change.
 */
#include "app/lab/devices/LabHeater.h"

#include "app/lab/devices/InstrumentPlan.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "engine/physics/Collider.h"

namespace Quelt::Interactables {

namespace {

constexpr float Top = 0.084f, Reach = 0.09f, Middle = 0.02f;  // metres: of the plate, its radius, and how far back

// Ends exactly on `to` once it is within one step, so comparing with the goal by == works in Warm.
// `most` must not be negative.
float Approach(float from, float to, float most) { return from + std::clamp(to - from, -most, most); }

Own<Material> OwnLook(const Ref<Renderer>& part) {
  if (!part || !part->material()) return nullptr;
  // A copy for this part alone, or the glow would spread to whatever else uses the material. The
  // result is null without a renderer or material, and Show checks for that.
  Own<Material> own = part->material()->Copy();
  own->SetKeyword("_EMISSION", true);
  part->SetMaterial(own);
  return own;
}

}  // namespace

void LabHeater::Build(Node& root) {
  DrawnPlan& plan = InstrumentPlan();
  plan.Hang(root, "heater");
  Node& plate = plan.Hang(root, "heater plate");
  plate.name = "_Plate";
  plate.SetLocalPosition({0, 0.071f, Middle});
  Node& knob = plan.Hang(root, "heater knob");
  knob.name = "_Knob";
  knob.SetLocalPosition({0.058f, 0.038f, -0.118f});
  Node& lamp = plan.Hang(root, "heater lamp");
  lamp.name = "_LED";
  lamp.SetLocalPosition({0.029f, 0.038f, -0.1195f});
  // The same point from which Carries measures.
  root.AddChild("Middle_BeakerSpot").SetLocalPosition({0, Top, Middle});
  ElementText& display = ElementText::Build(root);
  display.node().name = "_Display";
  display.node().SetLocalPosition({-0.034f, 0.038f, -0.1235f});
  display.SetSize(0.13f);
  display.SetColor({1, 0.62f, 0.36f, 1});
  root.Add<Collider>([](Collider& box) { box.SetBox({0, Top / 2, 0}, {0.2f, Top, 0.24f}); });
  root.Add<LabHeater>([&](LabHeater& heater) {
    heater.knob = knob;
    heater.plate = Ref<Renderer>(plate.Below<Renderer>());
    heater.lamp = Ref<Renderer>(lamp.Below<Renderer>());
    heater.display = display;
  });
}

void LabHeater::OnCreate() {
  // OnLab turns the knob from this rest each time, so its turns do not add up.
  if (knob) knobRest_ = knob->localRotation();
  plateLook_ = OwnLook(plate);
  lampLook_ = OwnLook(lamp);
}

float LabHeater::Rate() const {
  const std::string power = lab().Text("power");
  // Any other text, or none, counts as the middle power.
  return power == "low" ? 0.5f : power == "high" ? 2.0f : 1.0f;
}

float LabHeater::PlateTemp() const { return NumberOf(lab().LiveValues(), "s.plate", RoomTemperature); }

bool LabHeater::Carries(Vector3 place) const {
  constexpr float Below = 0.03f, Above = 0.05f;  // metres
  // Measured in the heater's own space, so it also holds when the heater is turned. The area is a
  // square around the middle of the plate.
  const Matrix4 inside = node().world().Inverse();
  const Vector3 at = inside.Point(place) - Vector3{0, Top, Middle};
  return std::abs(at.x) <= Reach && std::abs(at.z) <= Reach && at.y > -Below && at.y < Above;
}

void LabHeater::Warm(float seconds) {
  constexpr float Heating = 6, Cooling = 2.5f, LeastTold = 0.4f;  // degrees a second; degrees
  Plate& temperature = *plateTemp_;
  // Another device decided until now, or the lab was reset.
  if (const float room = PlateTemp(); room != temperature.told) temperature = {room, room};
  const float goal = On() ? Target() : RoomTemperature;
  // At high power a quarter of a second heats by 6 * 2 * 0.25 = 3 degrees.
  temperature.now = Approach(temperature.now, goal, (On() ? Heating : Cooling) * Rate() * seconds);
  // The last step may be smaller than LeastTold. Without this the display could stay just short of
  // the goal.
  const bool arrived = temperature.now == goal && temperature.told != goal;
  if (!arrived && std::abs(temperature.now - temperature.told) <= LeastTold) return;
  const double told = std::nearbyint(double{temperature.now} * 10) / 10;
  // Keeps the rounded value, since it is compared with the state next time; `now` stays exact, so
  // small steps are not lost.
  temperature.told = static_cast<float>(told);
  lab().SetState("plate", told);
}

void LabHeater::OnLab(LabObject&, const LabChange&) {
  constexpr float From = -135, Way = 270, Hottest = 300;
  const float wanted = On() ? Target() : 0;
  // From -135 degrees when off to 135 at 300 °C; a target of 150 puts the knob in the middle.
  if (knob) knob->SetLocalRotation(*knobRest_ * Quaternion::Around(Forward, -(From + Way * Clamp01(wanted / Hottest))));
  Show();
}

void LabHeater::Readouts(std::vector<Reading>& into) {
  into.push_back({"lab.read.plate", [this] { return Numbers::Format(std::nearbyint(PlateTemp())) + " °C"; }});
}

void LabHeater::Show() {
  constexpr float Glows = 60, Fully = 300;
  const float now = PlateTemp();
  if (*plateLook_) {
    // Dark up to 60 °C and brightest from 300; at 180 the glow is 1.1.
    const float glow = 2.2f * Clamp01((now - Glows) / (Fully - Glows));
    (*plateLook_)->Set("_EmissionColor", Color{glow, 0.25f * glow, 0.05f * glow, 1});
  }
  if (*lampLook_) {
    (*lampLook_)->SetColor(On() ? Color{1, 0.2f, 0.05f, 1} : Color{0.25f, 0.06f, 0.04f, 1});
    (*lampLook_)->Set("_EmissionColor", On() ? Color{3, 0.6f, 0.15f, 1} : Color{0, 0, 0, 1});
  }
  if (!display) return;
  const auto whole = [](float degrees) { return std::to_string(static_cast<int>(std::nearbyint(degrees))); };
  display->SetText(whole(now) + " °C" + (On() ? "  ▶ " + whole(Target()) : std::string()));
}

}  // namespace Quelt::Interactables
