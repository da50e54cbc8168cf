/*
 * Works out how high something has to be, in metres, to fill a wanted share of the picture's
 * height where it stands. The methods differ in the share they choose; `DepthOf` and `MetresFor`
 * then turn it into metres, so that the size on the screen holds while the eye moves away.
 * `HeightAt` blends two shares by distance, and `GrowthAt` compares its result with letters that
 * have a height already.
 */
#include "app/interface/notices/LettersInRoom.h"

#include <algorithm>
#include <cmath>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/input/Mouse.h"
#include "engine/render/Camera.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

namespace {

struct Letters {
  float least, most;  // of the picture's height
};

Letters OnThisScreen() {
  constexpr Letters Usual{13.0f / 900, 18.0f / 900};
  constexpr float Near = 1.12f;
  if (!QueltPhoneSize::IsPhone()) return Usual;
  return {QueltPhoneSize::LeastLetters, QueltPhoneSize::LeastLetters * Near};
}

// Measured along the view, not straight to the place, since the height of the picture grows with
// that alone. The lower bound keeps a place beside or behind the eye from giving zero or negative
// heights.
float DepthOf(const Camera& eye, Vector3 place) {
  constexpr float Least = 0.05f;  // metres
  return std::max(Dot(place - eye.node().position(), eye.node().forward()), Least);
}

// With a lens of 55 degrees the picture is about 4.16 m high at a depth of 4 m, so a share of
// 18/900 gives some 8.3 cm. In a flat view depth plays no part.
float MetresFor(float share, const Camera& eye, float depth) {
  return share * 2 * (eye.flat ? eye.size : depth * std::tan(eye.fieldOfView * ToRadians / 2));
}

}  // namespace

float LettersInRoom::SeemsAway(const Camera& eye, float metres) {
  constexpr float Usual = 55;  // degrees from below to above
  if (DeviceManager::IsHeadset() || eye.flat) return metres;
  // Through a lens of 30 degrees, something 8 m away looks as if it were about 4.1 m away.
  return metres * std::tan(eye.fieldOfView * ToRadians / 2) / std::tan(Usual * ToRadians / 2);
}

float LettersInRoom::HeightAt(const Camera& eye, Vector3 place) {
  constexpr float Near = 3, Far = 8;  // metres
  const float depth = DepthOf(eye, place);
  const Letters letters = OnThisScreen();
  // Up to 3 m the larger share holds, from 8 m the smaller one; at 5.5 m it is halfway, 15.5/900
  // on a usual screen.
  const float share = std::lerp(letters.most, letters.least, Clamp01((SeemsAway(eye, depth) - Near) / (Far - Near)));
  return MetresFor(share, eye, depth);
}

float LettersInRoom::OfNamesAt(const Camera& eye, Vector3 place) {
  constexpr float Usual = 15.0f / 900, OnTablet = 18.0f / 900;  // of the picture's height
  const float share = QueltPhoneSize::IsPhone()   ? QueltPhoneSize::LeastLetters
                      : DeviceManager::IsMobile() ? OnTablet
                                                  : Usual;
  return MetresFor(share, eye, DepthOf(eye, place));
}

float LettersInRoom::LargestAt(const Camera& eye, Vector3 place) {
  return MetresFor(OnThisScreen().most, eye, DepthOf(eye, place));
}

float LettersInRoom::GrowthAt(const Camera& eye, Vector3 place, Vector3 up, float letters) {
  if (DeviceManager::IsHeadset()) return 1;  // one bends down to it
  constexpr float UsedFrom = 4;              // metres between the eye and what somebody uses
  constexpr float Flattest = 0.25f;          // seen from lower, they would have to be huge
  const Vector3 way = place - eye.node().position(), ahead = way.Unit();
  // Only the part of `up` that lies across the line of sight is seen as height: words lying flat,
  // seen from 30 degrees above, keep half of theirs. `nearer` draws the place in until it seems at
  // most 4 m away.
  const float nearer = std::min(UsedFrom / std::max(SeemsAway(eye, way.Length()), 0.01f), 1.0f),
              high = std::max((up - ahead * Dot(up, ahead)).Length(), Flattest);
  return std::max(HeightAt(eye, eye.node().position() + way * nearer) / (letters * high), 1.0f);
}

float LettersInRoom::OfFingersAt(const Camera& eye, Vector3 place) {
  return MetresFor(QueltFingerSize::Share(), eye, DepthOf(eye, place));
}

bool LettersInRoom::ArePointedAt(const Camera& eye, const Rect& area) {
  return area.Contains(DeviceManager::IsMobile() ? eye.Area().center() : Mouse::Pointer());
}

}  // namespace Quelt::UI
