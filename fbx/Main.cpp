// Reads an FBX file and prints its skeleton and how that moves, thirty times a second, as plain numbers. It is a
// program of its own because some damaged files end whoever reads them. See MotionFile::FromFbx for the other side.
#include <assimp/config.h>
#include <assimp/scene.h>

#include <algorithm>
#include <assimp/Importer.hpp>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace {

constexpr int Fps = 30;
constexpr double Longest = 60.01;  // seconds
constexpr size_t MostTakes = 64, MostNodes = 4000;
// Assimp puts this into the names of the extra nodes it makes when it splits an FBX node's
// transformation into steps.
constexpr const char* Split = "_$AssimpFbx$_";

struct Node {
  std::string name;
  int parent = -1;
  std::vector<const aiNode*> parts;  // that the reader has split it into, from the outside in
};

// The bytes go out as they lie in memory, without tag or padding. The type passed is thus part of
// the format: changing one changes what the reader must expect.
template <class T>
void Put(T value) {
  std::fwrite(&value, sizeof value, 1, stdout);
}
void Put(const std::string& text) {
  // The length written is that of the cut text, so the reader stays in step.
  const std::string cut = text.substr(0, 200);
  Put(static_cast<uint32_t>(cut.size()));
  std::fwrite(cut.data(), 1, cut.size(), stdout);
}
// Ten floats: place, turn with w last, scale. Values that aren't finite become 0.
void Put(const aiMatrix4x4& matrix) {
  aiVector3D scale, place;
  aiQuaternion turn;
  matrix.Decompose(scale, turn, place);
  for (const float value : {place.x, place.y, place.z, turn.x, turn.y, turn.z, turn.w, scale.x, scale.y, scale.z})
    Put(std::isfinite(value) ? value : 0.0f);
}

// The parts come one below the other, and the last has the plain name.
void Collect(const aiNode& node, int parent, std::vector<const aiNode*> outer, std::vector<Node>& nodes) {
  outer.push_back(&node);
  const std::string name = node.mName.C_Str();
  // A split part only waits in `outer`; the first plain node below takes the whole chain.
  // "Hip_$AssimpFbx$_Translation" above "Hip" gives one Node "Hip" with two parts.
  if (name.find(Split) == std::string::npos) {
    // At the limit the node is left out with all that hangs below it.
    if (nodes.size() >= MostNodes) return;
    // Parents are added before their children, so a parent's index is smaller than the child's
    // own; -1 marks the root.
    nodes.push_back({name, parent, std::move(outer)});
    parent = static_cast<int>(nodes.size()) - 1;
    outer.clear();
  }
  for (unsigned i = 0; i < node.mNumChildren; ++i) Collect(*node.mChildren[i], parent, outer, nodes);
}

template <class Key>
size_t Before(const Key* keys, unsigned count, double time) {
  // Finds the last key at or before `time`, or the first if all come later. The keys must be
  // sorted by time.
  const Key* after =
      std::upper_bound(keys, keys + count, time, [](double at, const Key& key) { return at < key.mTime; });
  return after == keys ? 0 : static_cast<size_t>(after - keys) - 1;
}

template <class Key>
auto At(const Key* keys, unsigned count, double time) {
  // With keys at 0 and 10 and a time of 4, `share` is 0.4. After the last key both indices are
  // equal, the span is 0 and the last value holds. `count` must not be 0, or `count - 1` would
  // wrap; Local checks that.
  const size_t from = Before(keys, count, time), to = std::min<size_t>(from + 1, count - 1);
  const double span = keys[to].mTime - keys[from].mTime;
  const auto share = static_cast<float>(span > 0 ? std::clamp((time - keys[from].mTime) / span, 0.0, 1.0) : 0);
  if constexpr (std::is_same_v<Key, aiQuatKey>) {
    aiQuaternion between;
    aiQuaternion::Interpolate(between, keys[from].mValue, keys[to].mValue, share);
    return between.Normalize();
  } else {
    return keys[from].mValue + (keys[to].mValue - keys[from].mValue) * share;
  }
}

using Channels = std::map<std::string, const aiNodeAnim*>;

// Multiplies the parts from the outside in. Keys replace only the kinds they exist for, and the
// others keep the part's resting value. Without channels the result is the resting pose, which
// main writes for each node.
aiMatrix4x4 Local(const Node& node, const Channels& channels, double ticks) {
  aiMatrix4x4 whole;
  for (const aiNode* part : node.parts) {
    const auto moved = channels.find(part->mName.C_Str());
    if (moved == channels.end()) {
      whole = whole * part->mTransformation;
      continue;
    }
    const aiNodeAnim& keys = *moved->second;
    aiVector3D scale, place;
    aiQuaternion turn;
    part->mTransformation.Decompose(scale, turn, place);
    if (keys.mNumPositionKeys) place = At(keys.mPositionKeys, keys.mNumPositionKeys, ticks);
    if (keys.mNumRotationKeys) turn = At(keys.mRotationKeys, keys.mNumRotationKeys, ticks);
    if (keys.mNumScalingKeys) scale = At(keys.mScalingKeys, keys.mNumScalingKeys, ticks);
    whole = whole * aiMatrix4x4(scale, turn, place);
  }
  return whole;
}

void PutTake(const aiAnimation& take, const std::vector<Node>& nodes) {
  // Without a usable rate, 25 ticks a second are assumed: 50 ticks then last 2 seconds and give 61
  // frames, both ends included.
  const double rate = take.mTicksPerSecond > 0 ? take.mTicksPerSecond : 25, length = take.mDuration / rate;
  const bool fits = length > 0.01 && length <= Longest;
  // The tiny subtraction keeps a rounding error from adding a frame. A take that is too short, too
  // long or not a number gets 0 frames, but its name and length are still written.
  const int frames = fits ? std::max(static_cast<int>(std::ceil(length * Fps - 1e-6)) + 1, 2) : 0;
  Put(std::string(take.mName.C_Str()));
  Put(std::isfinite(length) ? length : 0.0);
  Put(static_cast<uint32_t>(frames));
  Channels channels;
  for (unsigned i = 0; i < take.mNumChannels; ++i) channels[take.mChannels[i]->mNodeName.C_Str()] = take.mChannels[i];
  std::vector<uint32_t> moving;
  for (size_t i = 0; frames > 0 && i < nodes.size(); ++i) {
    // One moved part is enough, as the parts are written as one node.
    if (std::any_of(nodes[i].parts.begin(), nodes[i].parts.end(),
                    [&](const aiNode* part) { return channels.contains(part->mName.C_Str()); }))
      moving.push_back(static_cast<uint32_t>(i));
  }
  Put(static_cast<uint32_t>(moving.size()));
  for (const uint32_t node : moving) {
    Put(node);
    // The last frame is held at the end of the take: 1.01 seconds give 32 frames, and the last
    // would lie at 1.033.
    for (int frame = 0; frame < frames; ++frame)
      Put(Local(nodes[node], channels, std::min(length, static_cast<double>(frame) / Fps) * rate));
  }
}

}  // namespace

int main(int count, char** words) {
  // Ends with 2 when called wrongly, 1 when the file can't be read and 0 when all is written.
  if (count != 2) return 2;
  Assimp::Importer importer;
  importer.SetPropertyBool(AI_CONFIG_IMPORT_FBX_READ_MATERIALS, false);
  importer.SetPropertyBool(AI_CONFIG_IMPORT_FBX_READ_TEXTURES, false);
  importer.SetPropertyBool(AI_CONFIG_IMPORT_FBX_READ_LIGHTS, false);
  importer.SetPropertyBool(AI_CONFIG_IMPORT_FBX_READ_CAMERAS, false);
  const aiScene* scene = importer.ReadFile(words[1], 0);
  if (!scene || !scene->mRootNode) {
    // To stderr, as stdout carries the data.
    std::fprintf(stderr, "%s\n", importer.GetErrorString());
    return 1;
  }
  std::vector<Node> nodes;
  Collect(*scene->mRootNode, -1, {}, nodes);
  // The order is fixed: mark, number of nodes, nodes, number of takes, takes. Each count comes
  // before its items, so the reader knows how much follows.
  std::fwrite("QFBX", 1, 4, stdout);
  Put(static_cast<uint32_t>(nodes.size()));
  for (const Node& node : nodes) {
    Put(node.name);
    Put(static_cast<int32_t>(node.parent));
    Put(Local(node, {}, 0));
  }
  const auto takes = static_cast<uint32_t>(std::min<size_t>(scene->mNumAnimations, MostTakes));
  Put(takes);
  for (uint32_t i = 0; i < takes; ++i) PutTake(*scene->mAnimations[i], nodes);
  return 0;
}
