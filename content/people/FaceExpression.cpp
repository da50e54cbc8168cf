/*
 * Shows moods on a face by moving shape weights of the skins below its node. Show and GoWith
 * record a mood and call Aim, which sets a goal for each part and wakes the component. OnLateFrame
 * then moves the weights there bit by bit, on top of what others write to the same shapes, and
 * rests once nothing is left to do.
 */
#include "content/people/FaceExpression.h"

#include "engine/scene/Clock.h"

namespace {

struct Amount {
  FaceExpression::Mood mood;
  std::string_view shape;
  float percent;
};
using enum FaceExpression::Mood;
// A shape named here must stand in `Moving` too, or Aim makes no part for it and it is not shown.
// Neutral has no entries, so its goals are all 0.
constexpr Amount Amounts[] = {
    {Happy, "mouthSmile", 100},     {Annoyed, "browInnerUp", -70},   {Annoyed, "eyeWideLeft", -60},
    {Annoyed, "eyeWideRight", -60}, {Annoyed, "mouthFrown", 80},     {Sad, "browInnerUp", 100},
    {Sad, "mouthFrown", 100},       {Thinking, "browInnerUp", 20},   {Thinking, "eyeWideRight", -40},
    {Thinking, "eyeWideLeft", 40},  {Thinking, "mouthLeft", 70},     {Surprised, "browInnerUp", 40},
    {Surprised, "eyeWideLeft", 90}, {Surprised, "mouthFunnel", 100}, {Surprised, "eyeWideRight", 90},
};
constexpr std::string_view Moving[] = {"mouthSmile",   "mouthFrown",  "browInnerUp", "eyeWideLeft",
                                       "eyeWideRight", "mouthFunnel", "mouthLeft"};
constexpr float ComesIn = 0.5f, GoesIn = 0.3f;  // seconds

constexpr std::pair<std::string_view, FaceExpression::Mood> OfMotions[] = {
    {"wave", Happy},
    {"greet", Happy},
    {"clap", Happy},
    {"thumbs_up", Happy},
    {"welcome", Happy},
    {"come_here", Happy},
    {"thank_you", Happy},
    {"shake_hands", Happy},
    {"cheer", Happy},
    {"laugh", Happy},
    {"proud", Happy},
    {"idea", Happy},
    {"sad", Sad},
    {"cry", Sad},
    {"oh_no", Sad},
    {"angry", Annoyed},
    {"angry_stand", Annoyed},
    {"think", Thinking},
    {"scratch_head", Thinking},
    {"sit_think", Thinking},
    {"surprised", Surprised},
    {"afraid", Surprised},
};

}  // namespace

// Gives each moving shape an entry, with 0 where the mood does not use it: Happy yields 100 for
// mouthSmile and six zeros.
std::vector<std::pair<std::string_view, float>> FaceExpression::PercentsOf(Mood mood) {
  std::vector<std::pair<std::string_view, float>> percents;
  for (const std::string_view shape : Moving) {
    const auto found =
        std::ranges::find_if(Amounts, [&](const Amount& one) { return one.mood == mood && one.shape == shape; });
    percents.emplace_back(shape, found != std::end(Amounts) ? found->percent : 0);
  }
  return percents;
}

void FaceExpression::Show(Mood mood) {
  said_ = mood;
  Aim();
}

void FaceExpression::GoWith(Node& body, std::string_view motion, float seconds) {
  const auto found = std::ranges::find(OfMotions, motion, [](const auto& one) { return one.first; });
  const Mood mood = found != std::end(OfMotions) ? found->second : Neutral;
  // A motion without a mood need not give a face to a body that has none. On one that has, it goes
  // on and ends the mood of the motion before.
  if (mood == Neutral && !body.Get<FaceExpression>()) return;
  FaceExpression& face = Of(body);
  face.done_ = mood;
  face.doneUntil_ = Clock::Time() + seconds;
  face.Aim();
}

void FaceExpression::Aim() {
  std::erase_if(parts_, [](const Part& part) { return !part.skin; });  // they may have put on another body
  // The list is built anew only when no part is left. Skins without a mesh, or without a shape,
  // add nothing for it.
  if (parts_.empty()) {
    for (SkinnedRenderer* skin : node().AllBelow<SkinnedRenderer>()) {
      for (const std::string_view shape : Moving) {
        if (const int index = skin->mesh() ? skin->mesh()->ShapeIndex(shape) : -1; index >= 0)
          parts_.push_back({.skin = skin,
                            .shape = index,
                            .lids = shape.starts_with("eyeWide") ? skin->mesh()->ShapeIndex("eyeBlink") : -1});
      }
    }
  }
  const Mood mood = Shown();
  for (Part& part : parts_) {
    part.wanted = 0;
    for (const Amount& amount : Amounts) {
      if (amount.mood == mood && part.skin && part.skin->mesh()->ShapeIndex(amount.shape) == part.shape)
        part.wanted = amount.percent;
    }
  }
  Wake();
  // Told last, when the goals are set, and only if the mood to be seen is another one.
  if (std::exchange(told_, mood) != mood) (*Changed)();
}

void FaceExpression::OnLateFrame() {
  if (done_ != Neutral && Clock::Time() >= doneUntil_) {
    done_ = Neutral;
    Aim();
  }
  bool calm = true;
  for (Part& part : parts_) {
    if (!part.skin) continue;
    // In percent: 260 a second coming in, so 100 takes about 0.38 seconds, and 433 going, about
    // 0.23.
    const float step = 130 * Clock::Delta() / (part.wanted == 0 ? GoesIn : ComesIn);
    part.now = std::clamp(part.wanted, part.now - step, part.now + step);
    const float found = part.skin->Weight(part.shape);
    // A weight other than the one written last time came from someone else and becomes the new
    // base. Otherwise the old base stays, or the mood would be added twice: with 20 below and 40
    // of its own, 60 is found and 20 kept.
    if (found != part.shown) part.others = found;
    // A closed eye is closed: its lid is nowhere else then.
    const float open = part.lids < 0 ? 1 : 1 - Clamp01(part.skin->Weight(part.lids) / 100);
    part.shown = part.others + part.now * open;
    part.skin->SetWeight(part.shape, part.shown);
    // Rest waits until the weights have been written once without any mood in them.
    calm = calm && part.now == 0 && part.wanted == 0;
  }
  if (calm) Rest();
}
