/*
 * Turns a laser's values into a beam, says when it shines and draws what was traced. OnLab copies
 * the values into set_, and Lit, Emit and Draw take their settings from there without reading the
 * object again. LabBeamTrace fills `paths` and sets `traced`; code here clears `traced` when the
 * path must be found again for a reason the tracer can't see by comparing start and direction. A
 * single pulse travels as a deed that writes the clock into the object's state, from where it
 * returns through OnLab.
 */
#include "app/lab/optics/LabLaser.h"

#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabState.h"
#include "app/lab/optics/LabBeamTrace.h"
#include "app/lab/stations/LabReadings.h"
#include "base/Numbers.h"

namespace Quelt::Interactables {

namespace {

Json DoPulse(LabDeed& deed) {
  // The moment is stored rather than a flag, so nothing has to switch the pulse off: in Lit it
  // runs out after Flash.
  deed.lab().SetState("pulse", LabNet::Clock());
  return true;
}

}  // namespace

void LabLaser::Boot() {
  LabDeeds::Add("laser.pulse", &DoPulse, {.blocks = {"lab_laser_pulse"}});
  LabState::HasTimes("pulse", [](Json& value, double by) {
    if (value.is_number()) value = value.get<double>() + by;
  });
}

void LabLaser::FirePulse(LabObject& lab) { LabDeeds::Ask(lab, "laser.pulse"); }
void LabLaser::FireByScript(LabObject& lab) { LabDeeds::AskByScript(lab, "laser.pulse"); }

void LabLaser::OnCreate() {
  lab_ = node().Get<LabObject>();
  if (!origin) origin = LabParts::Find(&node(), "BeamOrigin");
  if (!housing) housing = LabParts::Find(&node(), "_Housing");
  if (!toggle) toggle = LabParts::Find(&node(), "_Switch");
  if (const Node* lamp = led ? nullptr : LabParts::Find(&node(), "_LED")) led = lamp->Get<Renderer>();
  if (toggle) switchRest_ = toggle->localRotation();
  view_ = LabBeamView::Build(node());
}

void LabLaser::OnShown() { LabBeamTrace::Ensure(); }

void LabLaser::OnHidden() {
  // With the path emptied, `traced` must fall too, or the laser would come back with no light
  // until something changed. Passing true as `changed` gets Draw past its early return.
  paths->Clear();
  traced = false;
  Draw(false, true);
}

bool LabLaser::ShowsAngles() const {
  return lab_ && lab_->Bool("angles") && LabReadings::Shows(*lab_, LabReadings::Angle);
}

void LabLaser::CheckReadings() {
  const bool shows = ShowsAngles();
  // The tracer doesn't compare showsAngles, so a change has to ask for a new trace here.
  if (std::exchange(set_->beam.showsAngles, shows) != shows) traced = false;
}

void LabLaser::OnLab(LabObject& lab, const LabChange&) {
  const std::string width = lab.Text("width"), rays = lab.Text("rays");
  // Power 3 gives a factor of 1 and so the plain widths; power 5 gives 1.2, which makes a wide
  // beam 5.4 mm instead of 4.5.
  const float strong = 0.7f + 0.1f * lab.Number("power", 3);
  const Json& pulse = lab.State("pulse");
  set_ = Set{
      .on = lab.Bool("on"),
      .pulses = lab.Text("mode") == "pulse",
      .rate = std::max(lab.Number("rate", 2), 0.1f),
      .pulse = pulse.is_number() ? pulse.get<double>() : -1,
      .width = strong * (width == "thin"   ? 0.0012f
                         : width == "wide" ? 0.0045f
                                           : 0.0025f),
      .beam = {.colour = LabLight::ColourOf(lab.Text("colour")),
               .rays = rays == "5"   ? 5
                       : rays == "3" ? 3
                                     : 1,
               .range = lab.Number("range", 20),
               .bounces = static_cast<int>(std::nearbyint(lab.Number("bounces", 16))),
               .showsAngles = ShowsAngles()},
  };
  traced = false;

  if (toggle) toggle->SetLocalRotation(switchRest_ * Quaternion::Around(Right, On() ? 18.0f : -18.0f));
  if (!led) return;
  if (!*lamp_) {
    // Copied once, so that colouring this lamp doesn't colour others that share the material.
    lamp_ = led->material() ? led->material()->Copy() : nullptr;
    led->SetMaterial(*lamp_);
  }
  if (!*lamp_) return;
  const Color colour = On() ? Color{0.2f, 1, 0.3f, 1} : Color{0.05f, 0.15f, 0.05f, 1};
  (*lamp_)->SetColor(colour);
  (*lamp_)->SetKeyword("_EMISSION", true);
  (*lamp_)->Set("_EmissionColor", On() ? Color{colour.r * 3, colour.g * 3, colour.b * 3, 3} : Color{0, 0, 0, 1});
}

// All devices blink in step. Only the moment after a pulse counts: one that was kept from another room may lie ahead.
bool LabLaser::Lit() const {
  if (!On()) return false;
  const double now = LabNet::Clock(), since = now - set_->pulse;
  if (!set_->pulses || (set_->pulse >= 0 && since >= 0 && since < Flash)) return true;
  // Lit for the first fifth of each period. At a rate of 2, clock 10.05 gives 20.1 periods, and
  // 0.1 is lit; 10.3 gives 20.6, and 0.6 is dark.
  const double periods = now * set_->rate;
  return periods - std::floor(periods) < 0.2;
}

bool LabLaser::Emit(BeamPaths::Beam& into) const {
  if (!origin) return false;
  into = set_->beam;
  into.from = origin->position();
  // The beam runs from the housing's position through the opening. Without a housing, or with both
  // less than 0.1 mm apart, there is no usable direction and the node's forward is taken.
  into.direction = housing ? into.from - housing->position() : Vector3{};
  if (into.direction.LengthSquared() < 1e-8f) into.direction = node().forward();
  into.direction = into.direction.Unit();
  return true;
}

bool LabLaser::Draw(bool shown, bool changed) {
  // The exchange comes first so that drawn_ is kept up to date even when there is no view.
  if ((std::exchange(*drawn_, shown) == shown && !changed) || !view_) return false;
  if (shown && !paths->segments.empty())
    view_->Show(*paths, LabLight::Tint(LabLight::Colours[set_->beam.colour]), Width());
  else
    view_->Hide();
  return true;
}

void LabLaser::Readouts(std::vector<Reading>& into) {
  if (!lab_ || !LabReadings::Shows(*lab_, LabReadings::Angle)) return;
  // The lambda holds its own reference and checks it at each call, so a reading that outlives the
  // object gives an empty text.
  into.push_back({"lab.read.angle", [lab = lab_] {
                    return lab ? std::to_string(Numbers::RoundToInt(lab->Number("angle"))) + "°" : std::string();
                  }});
}

}  // namespace Quelt::Interactables
