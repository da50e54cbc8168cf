/*
 * Changes properties of objects over time. Run puts a tween in the running list, and AdvanceAll
 * moves each one on by the frame's time. Once its delay is over, begin_ reads the starting value
 * and returns step_, which then gets the eased share of the way. The steps hold plain references
 * to their target, so the owner is checked before they run. Finishing and stopping both end in
 * Close, and closed tweens leave the list after the pass.
 */
#include "engine/animation/Tween.h"

#include "base/PerRun.h"
#include "base/Waiting.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"

namespace {
// Slots may be null: Together takes tweens out without shrinking the list, and AdvanceAll sweeps
// it later.
PerRun<std::vector<Own<Tween>>> running;
}

float Eased(Ease ease, float t) {
  const float rest = 1 - t;
  constexpr float Over = 1.70158f;
  switch (ease) {
    case Ease::Linear: return t;
    case Ease::InQuad: return t * t;
    case Ease::OutQuad: return 1 - rest * rest;
    case Ease::InOutQuad: return t < 0.5f ? 2 * t * t : 1 - 2 * rest * rest;
    case Ease::InCubic: return t * t * t;
    case Ease::OutCubic: return 1 - rest * rest * rest;
    case Ease::InOutCubic: return t < 0.5f ? 4 * t * t * t : 1 - 4 * rest * rest * rest;
    case Ease::InSine: return 1 - std::cos(t * Pi / 2);
    case Ease::OutSine: return std::sin(t * Pi / 2);
    case Ease::InOutSine: return (1 - std::cos(t * Pi)) / 2;
    // The Back curves leave the range 0 to 1: at t = 0.5 this gives 0.25 * (1.35 - 1.70), about
    // -0.09, and OutBack about 1.09.
    case Ease::InBack: return t * t * ((Over + 1) * t - Over);
    case Ease::OutBack: return 1 - rest * rest * ((Over + 1) * rest - Over);
  }
  return t;
}

Tween& Tween::Run(Object& owner, float seconds, Begin begin) {
  auto tween = Make<Tween>();
  tween->owner_ = owner;
  tween->begin_ = std::move(begin);
  // Negative or non-finite lengths become 0, which completes on the first advance after the delay.
  tween->seconds_ = std::isfinite(seconds) ? std::max(seconds, 0.0f) : 0;
  // AdvanceAll skips a tween in the frame of its birth, so the caller can still set it up through
  // the returned reference before it begins.
  tween->born_ = Clock::Frame();
  running->push_back(tween);
  return *tween;
}

Tween& Tween::Together(Object& owner, std::initializer_list<Ref<Tween>> parts) {
  Tween& all = Run(owner, 0, [] { return [](float) {}; });
  all.ease_ = Ease::Linear;
  for (const Ref<Tween>& part : parts) {
    if (!part) continue;
    // The longest part counts: a delay of 0.5 and 3 laps of 2 seconds make 6.5. An endless part
    // counts as one lap. Advance itself ends the group by its parts, not by this length.
    all.seconds_ = std::max(all.seconds_, part->delay_ + part->seconds_ * static_cast<float>(std::max(part->laps_, 1)));
    all.real_ |= part->real_;
    for (Own<Tween>& one : *running) {
      // The group becomes the holder, and the null left behind keeps the part from being advanced
      // twice. A part listed twice is taken once.
      if (one == part.Get()) all.parts_.push_back(std::exchange(one, nullptr));
    }
  }
  return all;
}

Tween& Tween::MoveTo(Node& node, Vector3 position, float seconds) {
  return Run(node, seconds, [&node, position] {
    // The start is read when the tween begins, not when it is made, so movement during the delay
    // is taken into account.
    return [&node, position, from = node.position()](float share) { node.SetPosition(Lerp(from, position, share)); };
  });
}
Tween& Tween::MoveLocalTo(Node& node, Vector3 position, float seconds) {
  return Run(node, seconds, [&node, position] {
    return [&node, position, from = node.localPosition()](float share) {
      node.SetLocalPosition(Lerp(from, position, share));
    };
  });
}
Tween& Tween::MoveTo(Box& box, Vector2 anchored, float seconds) {
  return Run(box, seconds, [&box, anchored] {
    return [&box, anchored, from = box.anchoredPosition()](float share) {
      box.SetAnchoredPosition(Lerp(from, anchored, share));
    };
  });
}
Tween& Tween::ScaleTo(Node& node, Vector3 scale, float seconds) {
  return Run(node, seconds, [&node, scale] {
    return [&node, scale, from = node.localScale()](float share) { node.SetLocalScale(Lerp(from, scale, share)); };
  });
}
Tween& Tween::TurnTo(Node& node, Quaternion rotation, float seconds) {
  return Run(node, seconds, [&node, rotation] {
    return [&node, rotation, from = node.rotation()](float share) { node.SetRotation(Slerp(from, rotation, share)); };
  });
}
Tween& Tween::FadeTo(Group& group, float alpha, float seconds) {
  return Run(group, seconds, [&group, alpha] {
    return [&group, alpha, from = group.alpha()](float share) { group.SetAlpha(Lerp(from, alpha, share)); };
  });
}
Tween& Tween::Change(Object& owner, float from, float to, float seconds, std::function<void(float)> set) {
  return Run(owner, seconds, [=] { return [=](float share) { set(Lerp(from, to, share)); }; });
}

Tween& Tween::PunchScale(Node& node, Vector3 strength, float seconds, int swings, float elasticity) {
  return Run(node, seconds,
             [=, &node] {
               return [=, &node, rest = node.localScale()](float share) {
                 // A sine that fades out: with 2 swings it reaches 0.75 of the strength at share
                 // 0.25, and -0.25 times elasticity at 0.75.
                 float swing = std::sin(Pi * static_cast<float>(std::max(swings, 1)) * share) * (1 - share);
                 node.SetLocalScale(share >= 1 ? rest : rest + strength * (swing < 0 ? swing * elasticity : swing));
               };
             })
      .SetEase(Ease::Linear);
}

namespace {

// The offset of something that trembles: each swing goes roughly the other way, and less far.
Vector3 Tremble(float share, int swings, float randomness, Vector3 strength) {
  if (share >= 1) return {};
  // The places between which it moves. The first and last are zero, so it leaves from rest and
  // comes back to it; a single swing therefore gives no movement.
  auto stop = [&](int swing) {
    if (swing <= 0 || swing >= swings) return Vector3{};
    // Noise made from the swing's number alone: the stops stay the same from frame to frame
    // without being stored. With randomness 90 the stray is within 45 degrees either way.
    uint32_t noise = static_cast<uint32_t>(swing) * 2654435761u;
    float stray = (static_cast<float>(noise >> 8) / 16777216.0f - 0.5f) * randomness * ToRadians;
    float turn = Pi * static_cast<float>(swing) + stray,
          left = 1 - static_cast<float>(swing) / static_cast<float>(swings);
    return strength * Vector3{std::cos(turn), std::cos(turn + stray), std::cos(turn - stray)} * left;
  };
  float at = share * static_cast<float>(swings);
  int swing = static_cast<int>(at);
  // With 4 swings, share 0.6 gives 2.4: 0.4 of the way from stop 2 to stop 3.
  return Lerp(stop(swing), stop(swing + 1), at - static_cast<float>(swing));
}

}  // namespace

Tween& Tween::Shake(Box& box, Vector2 strength, float seconds, int swings, float randomness) {
  return Run(box, seconds,
             [=, &box] {
               return [=, &box, rest = box.anchoredPosition()](float share) {
                 Vector3 off = Tremble(share, std::max(swings, 1), randomness, {strength.x, strength.y, 0});
                 box.SetAnchoredPosition(rest + Vector2{off.x, off.y});
               };
             })
      .SetEase(Ease::Linear);
}
Tween& Tween::Shake(Node& node, Vector3 strength, float seconds, int swings, float randomness) {
  return Run(node, seconds,
             [=, &node] {
               return [=, &node, rest = node.localPosition()](float share) {
                 node.SetLocalPosition(rest + Tremble(share, std::max(swings, 1), randomness, strength));
               };
             })
      .SetEase(Ease::Linear);
}

// The target stays as the last step left it, and done_ is not called.
void Tween::Stop() { Close(false); }

void Tween::Complete() {
  if (closed_ || !owner_) return;
  if (!step_ && begin_) step_ = begin_();
  for (const Own<Tween>& part : parts_) part->Complete();
  // An even number of laps back and forth ends where it began. closed_ is asked again because
  // completing the parts may have closed this one.
  if (!closed_ && step_) step_(backAndForth_ && laps_ % 2 == 0 && laps_ > 0 ? 0.0f : 1.0f);
  Close(true);
}

Task<> Tween::task() {
  awaited_ = true;
  return ended_.task();
}

void Tween::Close(bool completed) {
  // Only the first call counts, also when a handler below stops or completes the tween again.
  if (std::exchange(closed_, true)) return;
  for (const Own<Tween>& part : parts_) part->Close(completed);
  begin_ = nullptr;  // what they hold may be gone soon
  // Handlers may let go of the last other hold on this tween, so it holds itself until the end.
  Own<Tween> keep(this);
  if (completed) {
    done_();
    ended_.Complete();
  } else if (awaited_) {
    ended_.GiveUp();
  }
  End();
}

void Tween::StopAll(const Object& owner) {
  // A box stands for its node, and a node for its box.
  const Node* node = dynamic_cast<const Node*>(&owner);
  if (const Box* box = dynamic_cast<const Box*>(&owner)) node = &box->node();
  std::vector<Own<Tween>>& all = running;
  for (size_t i = 0; i < all.size(); ++i) {
    // A copy and an index, as stopping can run code that adds tweens and moves the list's storage.
    // Parts of a group are not in this list; only the group's own owner is compared.
    Own<Tween> tween = all[i];
    const Object* own = tween ? tween->owner_.Get() : nullptr;
    const Box* box = node && own ? dynamic_cast<const Box*>(own) : nullptr;
    if (own && (own == &owner || own == node || (box && &box->node() == node))) tween->Stop();
  }
}

void Tween::AdvanceAll() {
  std::vector<Own<Tween>>& all = running;
  // The count is taken beforehand, so tweens added during the pass wait for the next one.
  for (size_t i = 0, count = all.size(); i < count; ++i) {
    Own<Tween> tween = all[i];
    if (!tween || tween->born_ == Clock::Frame() || tween->closed_) continue;
    try {
      tween->Advance(tween->real_ ? Clock::RealDelta() : Clock::Delta());
    } catch (...) {
      LogEscaped("A tween", std::current_exception());
      // An exception ends this tween alone; the others still advance.
      tween->Stop();
    }
  }
  std::erase_if(all, [](const Own<Tween>& tween) { return !tween || tween->closed_; });
}

void Tween::Advance(float delta) {
  if (closed_) return;
  if (!owner_) return Stop();
  if (paused_) return;
  time_ += delta;
  float time = time_ - delay_;
  if (time < 0) return;
  // Not before the delay is over, and only once.
  if (!step_ && begin_) step_ = begin_();
  if (!parts_.empty()) {
    // The parts have delays of their own; the first one counts from when this one began.
    float step = std::min(delta, time);
    bool all = true;
    for (size_t i = 0; i < parts_.size(); ++i) {
      Own<Tween> part = parts_[i];
      part->Advance(step);
      all &= part->closed_;
    }
    if (all) Close(true);
    return;
  }
  // Without a length all laps count as done at once, so a finite tween completes here.
  float laps = seconds_ > 0 ? time / seconds_ : static_cast<float>(std::max(laps_, 1));
  if (laps_ > 0 && laps >= static_cast<float>(laps_)) return Complete();
  float lap = std::floor(laps), share = laps - lap;
  // At 1.25 laps the share is 0.25 and becomes 0.75, on the way back. Easing comes after this, so
  // the way back retraces the same values.
  if (backAndForth_ && std::fmod(lap, 2.0f) == 1) share = 1 - share;
  step_(Eased(ease_, share));
}
