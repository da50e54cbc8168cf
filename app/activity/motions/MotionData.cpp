/*
 * Keeps a recorded motion as evenly spaced poses, and turns it into bytes and back. Save flattens
 * a pose to a row of floats and writes them as half floats behind a short header; Read checks that
 * header, rebuilds the poses and returns nothing for a file it can't use. At samples the frames at
 * a moment, while Loops and Travel judge a motion by its first and last frame alone.
 */
#include "app/activity/motions/MotionData.h"

#include <bit>

#include "base/AlongGround.h"
#include "base/Log.h"

namespace Quelt::Creator {

namespace {

// Magic takes 4 bytes, version 1, frame rate 2, stride 2 and frame count 4, so they start at 0, 4,
// 5, 7 and 9. Read uses these offsets as plain numbers: a change to what Save writes must be made
// there too.
constexpr size_t HeaderSize = 13, Values = MotionData::Stride;

template <class T>
void Put(std::string& file, T value) {
  for (size_t i = 0; i < sizeof(T); ++i) file += static_cast<char>(value >> (8 * i) & 0xFF);
}
template <class T>
T Take(std::string_view file, size_t at) {
  T value = 0;
  // The caller must make sure that these bytes lie within the file. Going through uint8_t keeps a
  // byte of 0x80 or more from filling the higher bits with its sign.
  for (size_t i = 0; i < sizeof(T); ++i)
    value = static_cast<T>(value | static_cast<T>(static_cast<uint8_t>(file[at + i])) << (8 * i));
  return value;
}

std::array<float, Values> ToValues(const HumanPose& pose) {
  std::array<float, Values> values{};
  std::ranges::copy(pose.muscles, values.begin());
  const float rest[]{pose.position.x, pose.position.y, pose.position.z, pose.rotation.x,
                     pose.rotation.y, pose.rotation.z, pose.rotation.w};
  std::ranges::copy(rest, values.begin() + MuscleCount);
  return values;
}

HumanPose FromValues(const std::array<float, Values>& values) {
  HumanPose pose;
  std::copy_n(values.begin(), MuscleCount, pose.muscles.begin());
  const float* rest = values.data() + MuscleCount;
  pose.position = {rest[0], rest[1], rest[2]};
  const Quaternion turn{rest[3], rest[4], rest[5], rest[6]};
  const float length = std::sqrt(turn.x * turn.x + turn.y * turn.y + turn.z * turn.z + turn.w * turn.w);
  // Half floats leave it a little too long or too short; a nought is no turn at all.
  if (length > 0.01f) pose.rotation = {turn.x / length, turn.y / length, turn.z / length, turn.w / length};
  return pose;
}

}  // namespace

// 31 frames have 30 gaps between them and last one second; one frame, or none, lasts 0.
float MotionData::Length() const { return std::max(static_cast<float>(frames.size()) - 1, 0.0f) / Fps; }

HumanPose MotionData::At(float seconds, bool inPlace) const {
  if (frames.empty()) return {};
  const auto last = static_cast<float>(frames.size() - 1);
  const float frame = std::clamp(seconds * Fps, 0.0f, last);
  // At 0.25 seconds the frame is 7.5, so frames 7 and 8 are blended half and half. At the very end
  // both are the last frame.
  const auto before = static_cast<size_t>(frame);
  HumanPose pose =
      Blend(frames[before], frames[std::min(before + 1, frames.size() - 1)], frame - static_cast<float>(before));
  if (inPlace && last > 0) {
    // Takes away an even share of the way from first to last frame, so swaying about that line
    // stays. A single frame makes `last` 0, which must not be divided by.
    const Vector3 way = frames.back().position - frames.front().position;
    pose.position -= AlongGround(way) * (frame / last);
  }
  return pose;
}

std::string MotionData::Save() const {
  std::string file;
  file.reserve(HeaderSize + frames.size() * Values * 2);
  Put(file, Magic);
  Put(file, FormatVersion);
  Put<uint16_t>(file, Fps);
  Put<uint16_t>(file, Stride);
  Put(file, static_cast<uint32_t>(frames.size()));
  for (const HumanPose& pose : frames) {
    for (const float value : ToValues(pose)) Put(file, std::bit_cast<uint16_t>(static_cast<_Float16>(value)));
  }
  return file;
}

std::optional<MotionData> MotionData::Read(std::string_view file) {
  if (file.size() < 4 || Take<uint32_t>(file, 0) != Magic) return std::nullopt;
  const auto tooShort = [] {
    Log::Warning("[MotionData] Not a motion file: it ends too early");
    return std::nullopt;
  };
  if (file.size() < HeaderSize) return tooShort();
  const auto count = Take<uint32_t>(file, 9);
  if (Take<uint16_t>(file, 5) != Fps || Take<uint16_t>(file, 7) != Stride || count < 1 || count > Most)
    return std::nullopt;
  // The count was held to Most before this, which also bounds what is reserved below. Bytes after
  // the last frame are ignored.
  if (file.size() < HeaderSize + count * Values * 2) return tooShort();
  MotionData read;
  read.format = Take<uint8_t>(file, 4);
  read.frames.reserve(count);
  for (size_t frame = 0; frame < count; ++frame) {
    std::array<float, Values> values{};
    for (size_t i = 0; i < Values; ++i)
      values[i] = std::bit_cast<_Float16>(Take<uint16_t>(file, HeaderSize + (frame * Values + i) * 2));
    HumanPose pose = FromValues(values);
    if (!pose.Finite()) {
      Log::Warning("[MotionData] Not a motion file: it holds values that are no numbers");
      return std::nullopt;
    }
    read.frames.push_back(pose);
  }
  return read;
}

Quaternion MotionData::Flat(Quaternion turn) {
  const Vector3 ahead = turn * Forward;
  // Looking almost straight up or down gives no heading to take away.
  if (ahead.x * ahead.x + ahead.z * ahead.z < 0.000001f) return turn;
  return Quaternion::Looking(AlongGround(ahead)).Inverse() * turn;
}

bool MotionData::Loops() const {
  constexpr size_t Fewest = 8;
  constexpr float MostDegrees = 8, MostMuscle = 0.04f;
  if (frames.size() < Fewest) return false;
  const HumanPose &first = frames.front(), &last = frames.back();
  float apart = 0;
  for (size_t i = 0; i < MuscleCount; ++i) apart += std::abs(first.muscles[i] - last.muscles[i]);
  const Quaternion a = Flat(first.rotation), b = Flat(last.rotation);
  // A quaternion and its negative are the same turn, hence the outer abs. Rounding may lift the
  // sum above 1, where acos has no value. A sum of 0.999 means about 5 degrees and passes; 0.997
  // means almost 9 and doesn't.
  const float alike = std::min(std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w), 1.0f);
  return 2 * std::acos(alike) * ToDegrees < MostDegrees && apart / MuscleCount < MostMuscle;
}

float MotionData::Travel() const {
  // Measured straight from start to end: walking a full circle counts as 0.
  return frames.empty() ? 0 : FlatDistance(frames.front().position, frames.back().position);
}

}  // namespace Quelt::Creator
