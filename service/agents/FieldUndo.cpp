/*
 * Takes one change back out of a record that others may have altered since. Difference cuts the
 * records before and after a change down to the groups that differ, and TakenBack later uses these
 * two parts to restore the old values wherever the present ones still match the change. IsAsLeft
 * tells whether a record still looks as the change left it. Settings are JSON inside a text, so
 * they are parsed and handled member by member through the same functions.
 */
#include "service/agents/FieldUndo.h"

#include <cmath>
#include <set>
#include <unordered_map>

#include "base/Text.h"

namespace {

constexpr std::string_view Settings = "properties";  // a text that holds JSON
constexpr std::string_view Vectors[] = {"Position", "Rotation", "Scale"};

// The group to which a member belongs: "PositionX" belongs to "Position".
std::string GroupOf(const std::string& member) {
  for (std::string_view vector : Vectors) {
    // Exactly one more character makes a member of the group: "RotationY" gives "Rotation", while
    // "RotationXY" stays a group of its own.
    if (member.size() == vector.size() + 1 && member.starts_with(vector)) return std::string(vector);
  }
  return member;
}

// Whatever isn't a text with a JSON object in it counts as an object without members, so callers
// needn't check.
Json Read(const Json& settings) {
  const std::string text = settings.is_string() ? settings.get<std::string>() : "";
  Json read = ReadJson(text).OrDefault();
  return read.is_object() ? read : Json::object();
}

// Programs write numbers, colours and what is empty in several ways.
bool Same(const Json& one, const Json& other, bool isTurn = false) {
  if (one == other) return true;
  const auto isEmpty = [](const Json& value) {
    // Null, "", {} and [] all equal one another. Zero and false aren't empty.
    return value.is_null() || value == "" || (value.is_structured() && value.empty());
  };
  if (isEmpty(one) || isEmpty(other)) return isEmpty(one) && isEmpty(other);
  if (one.is_object() && other.is_object()) {
    // With equal sizes, finding each member of one in the other is enough; order doesn't matter.
    return one.size() == other.size() && std::ranges::all_of(one.items(), [&](const auto& member) {
             return other.contains(member.key()) && Same(member.value(), other.at(member.key()));
           });
  }
  if (one.is_array() && other.is_array()) {
    return std::ranges::equal(one, other, [](const Json& a, const Json& b) { return Same(a, b); });
  }
  if (one.is_structured() || other.is_structured()) return false;
  if (const auto a = AsNumber(one), b = AsNumber(other); a && b) {
    constexpr double Near = 0.002, Turn = 360, Degrees = 0.1;
    const double apart = *a - *b;
    // Turns are compared around the circle: 359.95 and 0 are 0.05 degrees apart and so the same,
    // while as positions they would differ.
    return isTurn ? std::abs(std::remainder(apart, Turn)) < Degrees : std::abs(apart) < Near;
  }
  const auto a = AsText(one), b = AsText(other);
  return a && b && a->starts_with('#') && Text::EqualIgnoringCase(*a, *b);
}

using Members = std::unordered_map<std::string_view, const Json*>;

// Holds views and pointers into `record`, which must outlive the result and stay unchanged
// meanwhile.
Members MembersOf(const Json& record) {
  Members members;
  for (const auto& [name, value] : record.items()) members.emplace(name, &value);
  return members;
}

bool SameMember(const std::string& name, const Json& one, const Json& other) {
  if (name == Settings) return Same(Read(one), Read(other));
  return Same(one, other, GroupOf(name) == "Rotation");
}

}  // namespace

std::pair<Json, Json> FieldUndo::Difference(const Json& before, const Json& after) {
  const Members old = MembersOf(before), now = MembersOf(after);
  std::set<std::string> groups;
  // Both directions are needed: the first finds members that were changed or removed, the second
  // those that were added.
  for (const auto& [one, other] : {std::pair(&old, &now), {&now, &old}}) {
    for (const auto& [name, value] : *one) {
      const auto there = other->find(name);
      // Compares exactly, unlike Same, so even a tiny change is recorded.
      if (there == other->end() || *there->second != *value) groups.insert(GroupOf(std::string(name)));
    }
  }
  std::pair<Json, Json> parts{Json::object(), Json::object()};
  for (const auto& [record, part] : {std::pair(&before, &parts.first), {&after, &parts.second}}) {
    for (const auto& [name, value] : record->items()) {
      // The whole group goes along: if PositionX goes from 1 to 5 and PositionY stays 2, the parts
      // hold X 1, Y 2 and X 5, Y 2. TakenBack needs the unchanged Y to notice that somebody moved
      // the thing since.
      if (groups.contains(GroupOf(name))) (*part)[name] = value;
    }
  }
  if (groups.contains(std::string(Settings))) {
    const auto [from, to] = Difference(Read(PartOf(before, Settings)), Read(PartOf(after, Settings)));
    parts.first[Settings] = WriteJson(from);
    parts.second[Settings] = WriteJson(to);
  }
  return parts;
}

Json FieldUndo::TakenBack(const Json& now, const Json& before, const Json& after) {
  std::set<std::string> members, kept;  // the latter: groups that somebody has changed since
  for (const Json* record : {&before, &after}) {
    for (const auto& [name, value] : record->items()) members.insert(name);
  }
  std::erase_if(members, [&](const std::string& name) { return PartOf(before, name) == PartOf(after, name); });
  for (const std::string& name : members) {
    const std::string group = GroupOf(name);
    for (const auto& [other, value] : after.items()) {
      // One altered member keeps its whole group. If the change left X 5, Y 2 and Y is 7 now, X
      // stays 5 too, rather than mixing two positions. Settings are left out here, as they are
      // merged member by member below.
      if (GroupOf(other) == group && other != Settings && !SameMember(other, PartOf(now, other), value))
        kept.insert(group);
    }
    // The change removed this member, and somebody has put it back since.
    if (!after.contains(name) && now.contains(name)) kept.insert(group);
  }
  // Starts from the present record, so members that the change didn't touch stay as they are.
  Json result = now;
  for (const std::string& name : members) {
    if (kept.contains(GroupOf(name))) continue;
    if (name == Settings) {
      const Json settings = TakenBack(Read(PartOf(now, name)), Read(PartOf(before, name)), Read(PartOf(after, name)));
      result[name] = settings.empty() ? "" : WriteJson(settings);
    } else if (before.contains(name)) {
      result[name] = before.at(name);
    } else {
      // The change had added this member, so taking it back removes it.
      result.erase(name);
    }
  }
  return result;
}

bool FieldUndo::IsAsLeft(const Json& now, const Json& after) {
  // A body that falls or is carried changes these by itself, and programs add what they know.
  constexpr std::string_view Any[] = {"Id", "idScene", "mass", "pages", "Image"};
  // Goes through the members of `after` alone: what the present record has beyond them doesn't
  // count as a change.
  return std::ranges::all_of(after.items(), [&](const auto& member) {
    return std::ranges::find(Any, member.key()) != std::end(Any) ||
           SameMember(member.key(), PartOf(now, member.key()), member.value());
  });
}
