/*
 * Turns keyed curves into poses of a node tree. A clip is filled first, by hand through the two
 * Add methods or from a model file through Of, and each track refers to its node by an index into
 * a shared list of paths. Bind looks these paths up below one root and gives back the nodes in the
 * same order, so one clip can serve many models. Apply then reads the tracks at a given time and
 * mixes the results into the bound nodes, whole vectors first and single values after them.
 */
#include "engine/animation/AnimationClip.h"

#include "engine/files/ModelData.h"
#include "engine/render/SkinnedRenderer.h"

namespace {

constexpr char NextOfName = '\x1f';  // behind a name, for each earlier sibling that has the same one

// How far between two times, and which.
struct Place {
  size_t from, to;
  float share, span;
};
// Halves the range until low is the first key later than time, so the keys must be in ascending
// order. With keys at 0, 1 and 3, time 2 gives from 1, to 2, share 0.5 and span 2. Before the
// first key and from the last one on, both indices are the same, which callers take as a value to
// hold. A count of 0 would still name key 0, so callers keep empty lists out.
template <class TimeAt>
Place Find(size_t count, float time, TimeAt at) {
  size_t low = 0, high = count;
  while (low < high) {
    size_t middle = (low + high) / 2;
    if (at(middle) <= time)
      low = middle + 1;
    else
      high = middle;
  }
  if (low == 0) return {0, 0, 0, 0};
  if (low == count) return {count - 1, count - 1, 0, 0};
  float span = at(low) - at(low - 1);
  return {low - 1, low, span > 0 ? (time - at(low - 1)) / span : 1, span};
}

// A cubic Hermite curve. The slopes are per second while share runs from 0 to 1, so they are
// multiplied by span. With flat slopes from 0 to 1, a share of 0.25 gives 0.15625.
float Bow(float from, float out, float to, float in, float share, float span) {
  float s2 = share * share, s3 = s2 * share;
  return (2 * s3 - 3 * s2 + 1) * from + (s3 - 2 * s2 + share) * span * out + (3 * s2 - 2 * s3) * to +
         (s3 - s2) * span * in;
}

}  // namespace

float Curve::At(float time) const {
  if (keys.empty()) return 0;
  Place place = Find(keys.size(), time, [&](size_t i) { return keys[i].time; });
  const Key &from = keys[place.from], &to = keys[place.to];
  if (place.from == place.to || kind == Steps) return from.value;
  if (kind == Linear) return Lerp(from.value, to.value, place.share);
  return Bow(from.value, from.out, to.value, to.in, place.share, place.span);
}

// Tracks with the same path get the same index, which Apply relies on to gather the angles of one
// node.
size_t AnimationClip::NodeAt(std::string path) {
  for (size_t i = 0; i < paths_.size(); ++i) {
    if (paths_[i] == path) return i;
  }
  paths_.push_back(std::move(path));
  return paths_.size() - 1;
}

void AnimationClip::Add(std::string path, Property property, Curve curve) {
  if (curve.keys.empty()) return;
  length = std::max(length, curve.keys.back().time);
  tracks_.push_back({NodeAt(std::move(path)), property, std::move(curve)});
}

void AnimationClip::Add(std::string path, Vector what, Curve::Kind kind, std::vector<float> times,
                        std::vector<float> values) {
  if (times.empty()) return;
  size_t groups = times.size() * (kind == Curve::Smooth ? 3 : 1), width = values.size() / groups;
  // Two times with Smooth make six groups, so 18 values give a width of 3. Only weights may have a
  // width other than 3 or 4, since Apply reads the rest into an array of four.
  if (width == 0 || (what != Weights && width != (what == Rotation ? 4u : 3u))) {
    Log::Warning("[AnimationClip] \"" + name + "\" has values that don't fit their times for \"" + path + "\"");
    return;
  }
  length = std::max(length, times.back());
  vectors_.push_back({NodeAt(std::move(path)), what, kind, std::move(times), std::move(values), width});
}

AnimationClip::Bound AnimationClip::Bind(Node& root) const {
  Bound nodes;
  for (std::string_view path : paths_) {
    Node* at = &root;
    while (at && !path.empty()) {
      std::string_view name = path.substr(0, path.find('/'));
      path.remove_prefix(std::min(name.size() + 1, path.size()));
      int skip = 0;
      // Each mark means one child of that name to pass over: a name with two marks is the third
      // such child.
      if (size_t mark = name.find(NextOfName); mark != name.npos) {
        skip = static_cast<int>(name.size() - mark);
        name = name.substr(0, mark);
      }
      Node* found = nullptr;
      for (Node* child : at->children()) {
        if (child->name == name && skip-- == 0) {
          found = child;
          break;
        }
      }
      at = found;
    }
    // A node that isn't found still takes its place as null, because tracks find theirs by index.
    nodes.push_back(at);
  }
  return nodes;
}

std::vector<Own<AnimationClip>> AnimationClip::Of(const ModelData& model) {
  auto nameOf = [&](int index) {
    std::string name = model.nodes[static_cast<size_t>(index)].name;
    std::replace(name.begin(), name.end(), '/', '_');
    return name;
  };
  auto pathOf = [&](int index) {
    std::string path;
    for (int at = index; at >= 0; at = model.nodes[static_cast<size_t>(at)].parent) {
      std::string step = nameOf(at);
      int parent = model.nodes[static_cast<size_t>(at)].parent;
      if (parent >= 0) {
        // Counts the earlier siblings with the same name. Bind counts among the children of the
        // node, so both need the same order.
        for (int sibling : model.nodes[static_cast<size_t>(parent)].children) {
          if (sibling == at) break;
          if (model.nodes[static_cast<size_t>(sibling)].name == model.nodes[static_cast<size_t>(at)].name)
            step += NextOfName;
        }
      }
      path = path.empty() ? step : step + "/" + path;
    }
    return path;
  };
  std::vector<Own<AnimationClip>> clips;
  for (const ModelData::Clip& from : model.clips) {
    auto clip = Make<AnimationClip>();
    clip->name = from.name;
    for (const ModelData::Track& track : from.tracks) {
      if (track.node < 0 || static_cast<size_t>(track.node) >= model.nodes.size()) continue;
      constexpr Vector kinds[] = {Position, Rotation, Scale, Weights};
      Curve::Kind curve = track.curve == ModelData::Track::Linear ? Curve::Linear
                          : track.curve == ModelData::Track::Step ? Curve::Steps
                                                                  : Curve::Smooth;
      clip->Add(pathOf(track.node), kinds[track.path], curve, track.times, track.values);
    }
    clip->length = std::max(clip->length, from.length);
    clips.push_back(clip);
  }
  return clips;
}

void AnimationClip::Read(const VectorTrack& track, float time, float* into) const {
  Place place = Find(track.times.size(), time, [&](size_t i) { return track.times[i]; });
  const bool smooth = track.kind == Curve::Smooth;
  auto value = [&](size_t key, size_t group, size_t i) {
    // With Smooth a key holds three groups: the value of key 2 in a track of width 3 begins at (2
    // * 3 + 1) * 3 = 21. Otherwise group plays no part.
    return track.values[(smooth ? key * 3 + group : key) * track.width + i];
  };
  for (size_t i = 0; i < track.width; ++i) {
    float from = value(place.from, 1, i), to = value(place.to, 1, i);
    if (place.from == place.to || track.kind == Curve::Steps)
      into[i] = from;
    else if (smooth)
      into[i] = Bow(from, value(place.from, 2, i), to, value(place.to, 0, i), place.share, place.span);
    else
      into[i] = Lerp(from, to, place.share);
  }
  // Numbers mixed one by one don't keep a rotation at unit length or an even pace, so Slerp
  // replaces them.
  if (track.what == Rotation && track.kind == Curve::Linear && place.from != place.to) {
    auto turn = [&](size_t key) {
      return Quaternion{value(key, 1, 0), value(key, 1, 1), value(key, 1, 2), value(key, 1, 3)};
    };
    Quaternion between = Slerp(turn(place.from), turn(place.to), place.share);
    into[0] = between.x;
    into[1] = between.y;
    into[2] = between.z;
    into[3] = between.w;
  }
}

void AnimationClip::Apply(const Bound& nodes, float time, float weight) const {
  if (weight <= 0) return;
  weight = std::min(weight, 1.0f);
  for (const VectorTrack& track : vectors_) {
    Node* node = track.node < nodes.size() ? nodes[track.node].Get() : nullptr;
    if (!node) continue;
    float values[4];
    if (track.what == Weights) {
      SkinnedRenderer* skin = node->Get<SkinnedRenderer>();
      if (!skin) continue;
      std::vector<float> shapes(track.width);
      Read(track, time, shapes.data());
      for (int i = 0; i < static_cast<int>(track.width); ++i) {
        // The clip counts to 1 and the renderer to 100, so 0.25 becomes 25.
        skin->SetWeight(i, Lerp(skin->Weight(i), 100 * shapes[static_cast<size_t>(i)], weight));
      }
      continue;
    }
    Read(track, time, values);
    Vector3 vector{values[0], values[1], values[2]};
    if (track.what == Position) node->SetLocalPosition(Lerp(node->localPosition(), vector, weight));
    if (track.what == Scale) node->SetLocalScale(Lerp(node->localScale(), vector, weight));
    if (track.what == Rotation) {
      Quaternion turn = Quaternion{values[0], values[1], values[2], values[3]}.Unit();
      node->SetLocalRotation(weight < 1 ? Slerp(node->localRotation(), turn, weight) : turn);
    }
  }
  // Single angles of one node belong together: read once, written once.
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const Track& track = tracks_[i];
    Node* node = track.node < nodes.size() ? nodes[track.node].Get() : nullptr;
    if (!node) continue;
    float value = track.curve.At(time);
    auto set = [&](Vector3 vector, int axis) {
      vector[axis] = Lerp(vector[axis], value, weight);
      return vector;
    };
    if (track.property <= PositionZ) {
      node->SetLocalPosition(set(node->localPosition(), track.property));
    } else if (track.property <= AngleZ) {
      bool first = true;
      Vector3 angles = node->localRotation().ToEuler();
      for (size_t j = 0; j < tracks_.size(); ++j) {
        const Track& other = tracks_[j];
        if (other.node != track.node || other.property < AngleX || other.property > AngleZ) continue;
        if (j < i) first = false;
        int axis = other.property - AngleX;
        float to = other.curve.At(time), by = to - angles[axis];
        // Partial weight goes the short way round: from 350 to 10, by is -340 and becomes 20, so
        // half the weight gives 360 and not 180.
        angles[axis] += weight < 1 ? (by - 360 * std::round(by / 360)) * weight : by;
      }
      // Each angle track of the node gets here, but only the first one writes; a second write
      // would mix the weight in twice.
      if (first) node->SetLocalRotation(Quaternion::Euler(angles));
    } else if (track.property <= ScaleZ) {
      node->SetLocalScale(set(node->localScale(), track.property - ScaleX));
    }
  }
}
