/*
 * Moves the mouth of a body by a voice track, frame by frame. OnCreate() looks once for the mouth
 * shapes and the jaw, Speak() sets the track and wakes the component, and OnLateFrame() turns
 * loudness into opening and the low and high parts of the voice into round and wide lips. When the
 * track is over, the mouth fades shut and the component rests until the next Speak().
 */
#include "app/activity/characters/QueltMouth.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void QueltMouth::OnCreate() {
  open_ = Pick({"viseme_aa", "jawopen", "mouthopen", "mouth_open", "fcl_mth_a"});
  round_ = Pick({"viseme_o", "viseme_u", "mouthfunnel", "mouthpucker", "fcl_mth_o", "fcl_mth_u"});
  wide_ =
      Pick({"viseme_e", "viseme_i", "mouthstretchleft", "mouthstretchright", "mouthsmile", "fcl_mth_e", "fcl_mth_i"});
  // Bodies with viseme shapes get larger shares than the defaults of 0.55 and 0.3.
  if (!QueltCharacterBody::Shapes(node(), std::array<std::string_view, 1>{"viseme_"}).empty()) {
    openMost_ = 0.7f;
    shapeMost_ = 0.6f;
  }
  const auto* animator = node().Below<Animator>();
  if (!animator || !animator->IsHuman()) return;
  jaw_ = animator->Bone(HumanBone::Jaw);
  if (jaw_) jawRest_ = jaw_->localRotation();
}

// The mouth shapes of the first of these names that the body knows.
QueltMouth::Shapes QueltMouth::Pick(std::initializer_list<std::string_view> names) const {
  // The names stand in order of preference: the first that matches ends the search, so shapes of
  // different naming schemes are never added up. A name counts only at the beginning of a shape's
  // name.
  for (const std::string_view name : names) {
    Shapes found = QueltCharacterBody::Shapes(node(), {&name, 1});
    std::erase_if(found, [&](const auto& shape) { return !shape.name.starts_with(name); });
    if (!found.empty()) return found;
  }
  return {};
}

void QueltMouth::Set(const Shapes& shapes, float share) {
  for (const QueltCharacterBody::Shape& shape : shapes) QueltCharacterBody::SetShape(shape, share);
}

void QueltMouth::Speak(QueltVoiceTrack track, SoundSource* source, float from) {
  *track_ = std::move(track);
  source_ = source;
  started_ = Clock::Time() - from;
  Wake();
}

void QueltMouth::OnLateFrame() {
  constexpr float FadesIn = 1 / 6.0f, JawOpens = 14;  // seconds; degrees
  QueltVoiceTrack::Moment said;
  const bool speaks = track_->Count() > 0;
  if (speaks) {
    // A playing source gives the time, so lips and sound stay together; otherwise the clock counts
    // on from where Speak() began.
    const double time = source_ && source_->clip && source_->playing() ? source_->time() : Clock::Time() - started_;
    said = track_->At(time);
    // This empties the track, but the moment has already been read, and the fade begins in the
    // next frame.
    if (time > track_->Length() + 0.2f) Hush();
  }
  const float step = Clock::Delta() / FadesIn;
  // Moves towards 1 or 0 by at most one step: at 60 frames a second the step is 0.1, so 0.5
  // becomes 0.6 while speaking and 0.4 afterwards.
  weight_ = std::clamp((speaks ? 1.0f : 0.0f), weight_ - step, weight_ + step);
  const float open = std::clamp(said.loud * 1.3f, 0.0f, 1.0f) * weight_;
  // The lower limit avoids a division by zero in silence.
  const float all = std::max(0.05f, said.low + said.middle + said.high);
  Set(open_, open * openMost_);
  Set(round_, said.low / all * open * shapeMost_);
  Set(wide_, said.high / all * open * shapeMost_);
  // Turned from the rest position each time, so the angle doesn't add up over the frames.
  if (jaw_ && open_.empty()) jaw_->SetLocalRotation(jawRest_ * Quaternion::Around(Right, open * JawOpens));
  // Only after the closed mouth has been written, or it would stay slightly open.
  if (!speaks && weight_ == 0) Rest();
}

}  // namespace Quelt::Creator
