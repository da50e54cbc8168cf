/*
 * Turns a GLB or FBX file into a skeleton with sampled takes, and those takes into motions of our
 * own body. FromGlb samples the tracks here, while FromFbx reads poses by frame that another
 * program prints. Both put parents before their children, behind two joints of their own. StandUp
 * then writes the turn that sets the body upright into joint 1, and Bake carries it into the
 * frames, so StandUp comes first. Both take bone numbers that count in this same list of joints.
 */
#include "app/activity/motions/files/MotionFile.h"

#include <cstring>
#include <filesystem>

#include "app/people/avatars/QueltSkeletons.h"
#include "base/Command.h"
#include "engine/files/ModelData.h"

namespace Quelt::Creator {

namespace {

// That is 62,914,560 numbers at ten a pose: a hundred moving joints over 1,801 frames take
// 1,801,000 of them.
constexpr size_t MostNumbers = 60 << 20;  // in all takes of a file
constexpr float TooShort = 0.01f;         // seconds

size_t Index(HumanBone bone) { return static_cast<size_t>(bone); }

// ---- GLB

// The value of a track between its keys.
void Evaluate(const ModelData::Track& track, float time, float* into, size_t width) {
  // With keys at 0, 1 and 2 seconds, a time of 1.5 lies between keys 1 and 2 with a share of 0.5.
  // Before the first key the share is clamped to 0, and past the last one both ends are the same
  // key, so the outer values hold. Without a key size() - 1 would wrap around; IsSound keeps such
  // tracks out.
  const auto after = std::ranges::upper_bound(track.times, time);
  const size_t from = after == track.times.begin() ? 0 : static_cast<size_t>(after - track.times.begin()) - 1;
  const size_t to = std::min(from + 1, track.times.size() - 1);
  const float span = track.times[to] - track.times[from];
  const float share = span > 0 ? Clamp01((time - track.times[from]) / span) : 0;
  // A cubic key holds three groups: the tangent coming in, the value and the tangent going out.
  // With a width of 3 the value of key 2 therefore starts at (2 * 3 + 1) * 3 = 21.
  const size_t group = track.curve == ModelData::Track::Cubic ? 3 : 1, middle = group == 3 ? 1 : 0;
  const auto value = [&](size_t key, size_t part) { return &track.values[(key * group + part) * width]; };
  const float *a = value(from, middle), *b = value(to, middle);
  if (track.path == ModelData::Track::Rotation && group == 1 && track.curve == ModelData::Track::Linear) {
    const Quaternion turn = Slerp({a[0], a[1], a[2], a[3]}, {b[0], b[1], b[2], b[3]}, share);
    const float parts[]{turn.x, turn.y, turn.z, turn.w};
    return (void)std::copy_n(parts, 4, into);
  }
  // A step keeps the value of the earlier key. The cubic form is a Hermite curve: its tangents are
  // per second, hence the span, and at 0 and 1 it meets the two keys exactly.
  const float s = track.curve == ModelData::Track::Step ? 0 : share, s2 = s * s, s3 = s2 * s;
  for (size_t i = 0; i < width; ++i) {
    into[i] = group == 1 ? a[i] + (b[i] - a[i]) * s
                         : (2 * s3 - 3 * s2 + 1) * a[i] + (s3 - 2 * s2 + s) * span * value(from, 2)[i] +
                               (3 * s2 - 2 * s3) * b[i] + (s3 - s2) * span * value(to, 0)[i];
  }
}

void Apply(const ModelData::Track& track, float time, Joint& pose) {
  float value[4];
  const size_t width = track.path == ModelData::Track::Rotation ? 4 : 3;
  Evaluate(track, time, value, width);
  // A cubic turn is blended number by number and loses its length of one, so it is made a unit
  // again. What the track doesn't move stays as the caller set it.
  if (track.path == ModelData::Track::Rotation)
    pose.rotation = Quaternion{value[0], value[1], value[2], value[3]}.Unit();
  else
    (track.path == ModelData::Track::Scale ? pose.scale : pose.position) = {value[0], value[1], value[2]};
}

// Evaluate checks no bounds, so the values must suffice for the keys: a cubic rotation with 5 keys
// needs 5 * 4 * 3 = 60 numbers. Weights move no joint.
bool IsSound(const ModelData::Track& track) {
  const size_t width = track.path == ModelData::Track::Rotation ? 4 : 3;
  return track.path != ModelData::Track::Weights && !track.times.empty() &&
         track.values.size() >= track.times.size() * width * (track.curve == ModelData::Track::Cubic ? 3 : 1);
}

// ---- what the reader of FBX files prints

class Printed {
 public:
  // Looks into the text without owning it, so the text must outlive this reader.
  explicit Printed(std::string_view text) : rest_(text) {}
  // Past the end this gives zeros, so a loop may read on and ask whole() later.
  template <class T>
  T Take() {
    T value{};
    if (!Has(sizeof value)) return value;
    std::memcpy(&value, rest_.data(), sizeof value);
    rest_.remove_prefix(sizeof value);
    return value;
  }
  std::string Text() {
    const auto size = Take<uint32_t>();
    if (!Has(size)) return "";
    std::string text(rest_.substr(0, size));
    rest_.remove_prefix(size);
    return text;
  }
  // From its right-handed world into ours.
  Joint Pose() {
    // Ten floats, 40 bytes: place, turn and scale. Mirroring x negates the x of the place but the
    // y and z of the turn; the scale stays.
    std::array<float, 10> v{};
    for (float& value : v) value = Take<float>();
    return {"", 0, {-v[0], v[1], v[2]}, Quaternion{v[3], -v[4], -v[5], v[6]}.Unit(), {v[7], v[8], v[9]}};
  }
  // Asks and remembers at once: after one failure even Has(0) says no, so nothing behind a gap is
  // taken for data.
  bool Has(size_t size) { return whole_ = whole_ && rest_.size() >= size; }
  bool whole() const { return whole_; }

 private:
  std::string_view rest_;
  bool whole_ = true;
};

// Joint 0 is the file and joint 1, below it, is the one that StandUp turns. The joints of a file
// start at 2.
MotionFile Empty() { return {{{}, {"", 0}}, {}}; }

}  // namespace

// One second gives ceil(29.999) + 1 = 31 frames, both ends included. The small amount taken off
// keeps a length that is a hair too long from adding a frame. Takes outside the limits get 0
// frames but stay in the list.
int MotionFile::FramesOf(float length) {
  if (length <= TooShort || length > Longest) return 0;
  return std::max(static_cast<int>(std::ceil(length * MotionData::Fps - 1e-3f)) + 1, 2);
}

std::optional<MotionFile> MotionFile::FromGlb(std::string_view file) {
  ModelData model;
  if (!ModelData::Read({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, model).empty())
    return std::nullopt;
  const QueltSkeletons::Tree tree = QueltSkeletons::TreeOf(model);
  MotionFile read = Empty();
  std::vector<size_t> joints(model.nodes.size());  // by node
  // The tree's joint 0 is skipped and one more stands in front here, so joint i lands at i + 1 and
  // its parent moves up by one as well. A node that isn't in the tree keeps number 0, which Bake
  // passes over.
  for (size_t i = 1; i < tree.joints.size(); ++i) {
    Joint joint = tree.joints[i];
    ++joint.parent;  // below the one that turns the body
    joints[static_cast<size_t>(tree.nodes[i])] = read.joints.size();
    read.joints.push_back(std::move(joint));
  }
  size_t numbers = 0;
  for (const ModelData::Clip& clip : model.clips) {
    Take& take = read.takes.emplace_back(Take{clip.name, clip.length, FramesOf(clip.length)});
    std::map<size_t, std::vector<const ModelData::Track*>> tracks;  // by joint
    for (const ModelData::Track& track : clip.tracks) {
      if (track.node >= 0 && track.node < std::ssize(model.nodes) && IsSound(track))
        tracks[joints[static_cast<size_t>(track.node)]].push_back(&track);
    }
    // Counted over the takes so far and before their poses are made, so that a huge file is
    // refused before it takes the memory.
    numbers += tracks.size() * static_cast<size_t>(take.frames) * 10;
    if (numbers > MostNumbers) return std::nullopt;
    for (const auto& [joint, all] : tracks) {
      Take::Moves& moves = take.moves.emplace_back(Take::Moves{joint, {}});
      for (int frame = 0; frame < take.frames; ++frame) {
        // Starts from the pose at rest, so a joint with a track for its turn alone keeps its place
        // and scale.
        Joint& pose = moves.poses.emplace_back(
            Joint{"", 0, read.joints[joint].position, read.joints[joint].rotation, read.joints[joint].scale});
        // The last frame may lie past the end: a take of 1.01 seconds has 32 frames, and the last,
        // at 1.033, shows the moment 1.01.
        const float time = std::min(take.length, static_cast<float>(frame) / MotionData::Fps);
        for (const ModelData::Track* track : all) Apply(*track, time, pose);
      }
    }
  }
  return read;
}

// Some damaged files end whoever reads them, so that another program does it, in limited time and memory.
std::optional<MotionFile> MotionFile::FromFbx(const std::string& path) {
  constexpr int Seconds = 20;
  std::error_code unknown;
  // The reader lies beside the running program. If the link can't be read, its bare name is left.
  const std::string reader = std::filesystem::read_symlink("/proc/self/exe", unknown).parent_path() / "quelt-fbx";
  const std::string text = RunCommand({"prlimit", "--as=2000000000", reader, path}, Seconds);
  if (!text.starts_with("QFBX")) return std::nullopt;
  Printed printed(std::string_view(text).substr(4));
  MotionFile read = Empty();
  const auto nodes = printed.Take<uint32_t>();
  // The count comes from the output, so the loop also ends as soon as that runs out.
  for (uint32_t i = 0; i < nodes && printed.whole(); ++i) {
    std::string name = printed.Text();
    const auto parent = printed.Take<int32_t>();
    // A parent must come before its child, as StandUp and Bake go through the list just once.
    if (parent >= static_cast<int32_t>(i)) return std::nullopt;
    Joint joint = printed.Pose();
    joint.name = std::move(name);
    // Node i becomes joint i + 2, so parent 5 becomes 7, and a node without a parent (-1) hangs
    // below joint 1.
    joint.parent = std::max(parent, -1) + 2;
    read.joints.push_back(std::move(joint));
  }
  const auto takes = printed.Take<uint32_t>();
  for (uint32_t i = 0; i < takes && printed.whole(); ++i) {
    // Braces evaluate from left to right, so the name is read before the length, as it was
    // printed.
    Take take{printed.Text(), static_cast<float>(printed.Take<double>())};
    take.frames = static_cast<int>(std::min<uint32_t>(printed.Take<uint32_t>(), MotionData::Most));
    const auto moving = printed.Take<uint32_t>();
    for (uint32_t m = 0; m < moving && printed.whole(); ++m) {
      Take::Moves moves{printed.Take<uint32_t>() + 2, {}};
      // Checked before memory is reserved: 31 frames need 31 * 40 = 1,240 bytes still to come.
      if (moves.joint >= read.joints.size() || !printed.Has(static_cast<size_t>(take.frames) * 40)) return std::nullopt;
      moves.poses.reserve(static_cast<size_t>(take.frames));
      for (int frame = 0; frame < take.frames; ++frame) moves.poses.push_back(printed.Pose());
      take.moves.push_back(std::move(moves));
    }
    read.takes.push_back(std::move(take));
  }
  // Output that breaks off gives no file at all, rather than half a skeleton or take.
  return printed.whole() ? std::optional(std::move(read)) : std::nullopt;
}

// In the order of the joints and with the two in front, so that a position in this list is the
// number of a joint.
std::vector<std::string> MotionFile::Names() const {
  std::vector<std::string> names;
  for (const Joint& joint : joints) names.push_back(joint.name);
  return names;
}

// ---- from its skeleton to ours

void MotionFile::StandUp(std::span<const int> bones) {
  // Works on the pose at rest. The head, both feet and both upper legs must have a joint, as a -1
  // would be used as an index. It is meant for joint 1 as yet unturned: a second call would find
  // the body upright and put no turn in place of the first.
  std::vector<Matrix4> stands(joints.size());
  for (size_t i = 1; i < joints.size(); ++i)
    stands[i] = stands[static_cast<size_t>(joints[i].parent)] *
                Matrix4::Pose(joints[i].position, joints[i].rotation, joints[i].scale);
  const auto place = [&](HumanBone bone) { return stands[static_cast<size_t>(bones[Index(bone)])].place(); };
  using enum HumanBone;
  // The axis of the file that leads from the feet to the head is up.
  const Vector3 tall = place(Head) - Lerp(place(LeftFoot), place(RightFoot), 0.5f);
  // An axis has to win clearly, so near ties keep the earlier one. A body 1.6 along Forward and
  // 0.02 along Up is lying, and Forward becomes its up.
  Vector3 up = Up;
  for (const Vector3 axis : {Up, -Up, Right, -Right, Forward, -Forward}) {
    if (Dot(tall, axis) > Dot(tall, up) + 1e-4f * tall.Length()) up = axis;
  }
  // Between two opposite directions there is no single shortest turn, so a body upside down is
  // turned about Right.
  Quaternion turn = Dot(up, Up) < -0.5f ? Quaternion::Around(Right, 180) : Quaternion::Between(up, Up);
  const Vector3 left = turn * (place(LeftUpperLeg) - place(RightUpperLeg));
  // Brings the line from the right leg to the left to a heading of -90 degrees, which is -x: a
  // heading of 90 is turned by -180. Where the legs lie almost above one another there is no
  // heading to go by, and the first turn stands.
  if (left.x * left.x + left.z * left.z > 1e-8f * tall.LengthSquared())
    turn = Quaternion::Around(Up, -90 - std::atan2(left.x, left.z) * ToDegrees) * turn;
  joints[1].rotation = turn;
}

MotionData MotionFile::Bake(const Take& take, const Humanoid& body, std::span<const int> bones) const {
  // A joint without moves stays null here and keeps its pose at rest in the frames below.
  std::vector<const Take::Moves*> moving(joints.size());
  for (const Take::Moves& moves : take.moves) moving[moves.joint] = &moves;
  // Joints between two bones, such as twist joints, may move too: their turn counts with the bone below them.
  std::vector<Quaternion> rest(joints.size()), now(joints.size());
  std::vector<Matrix4> whole(joints.size()), stands(joints.size());
  for (size_t i = 1; i < joints.size(); ++i) {
    const auto parent = static_cast<size_t>(joints[i].parent);
    rest[i] = rest[parent] * joints[i].rotation;
    stands[i] = stands[parent] * Matrix4::Pose(joints[i].position, joints[i].rotation, joints[i].scale);
  }
  std::array<int, HumanBoneCount> above;  // by bone: the nearest joint over it that is a bone, or -1
  // With a forearm at joint 7, a twist joint at 8 and the hand at 9, the hand gets 7, as 8 is no
  // bone.
  for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
    above[bone] = -1;
    if (bones[bone] < 0) continue;
    for (int at = joints[static_cast<size_t>(bones[bone])].parent; at > 0;
         at = joints[static_cast<size_t>(at)].parent) {
      if (std::ranges::find(bones, at) == bones.end()) continue;
      above[bone] = at;
      break;
    }
  }
  // The hips must have a joint. Their place is measured from the joint above them at rest, so that
  // whatever moves higher up moves the hips too.
  const size_t hips = static_cast<size_t>(bones[0]), overHips = static_cast<size_t>(joints[hips].parent);
  const Matrix4 toHips = stands[overHips].Inverse();

  MotionData data;
  data.frames.reserve(static_cast<size_t>(take.frames));
  for (int frame = 0; frame < take.frames; ++frame) {
    for (size_t i = 1; i < joints.size(); ++i) {
      const Joint& pose = moving[i] ? moving[i]->poses[static_cast<size_t>(frame)] : joints[i];
      const auto parent = static_cast<size_t>(joints[i].parent);
      now[i] = now[parent] * pose.rotation;
      whole[i] = whole[parent] * Matrix4::Pose(pose.position, pose.rotation, pose.scale);
    }
    // Bones that the file lacks keep their turn of the T-pose.
    Humanoid::Skeleton skeleton = body.tPose();
    for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
      if (bones[bone] < 0) continue;
      const auto joint = static_cast<size_t>(bones[bone]), parent = static_cast<size_t>(joints[joint].parent);
      // This is where the parent would be had nothing moved since the bone above. Without joints
      // between them it is now[parent], and the bone gets just its own turn. If a twist joint
      // turns by 30 degrees and the bone by 10 more about the same axis, the bone gets 40.
      const Quaternion between = above[bone] < 0 ? rest[parent]
                                                 : now[static_cast<size_t>(above[bone])] *
                                                       rest[static_cast<size_t>(above[bone])].Inverse() * rest[parent];
      skeleton.rotations[bone] = between.Inverse() * now[joint];
    }
    skeleton.hips = toHips.Point(whole[hips].place());
    data.frames.push_back(body.FromSkeleton(skeleton));
  }
  return data;
}

}  // namespace Quelt::Creator
