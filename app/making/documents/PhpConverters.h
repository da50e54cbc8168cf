#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// For single fields of records that the backend may write in other forms: an empty list in place of an empty object, or
// anything else. What is no object reads as an empty map.
//
//   FIELDS(id, Via<PhpMapConverter<float>>(seconds))
template <class T>
struct PhpMapConverter {
  static bool Read(ByName<T>& map, const Json& from, JsonRules& rules) {
    map.clear();
    return !from.is_object() || ::KindOf<ByName<T>>().read(&map, from, rules);
  }
  static void Write(const ByName<T>& map, Json& to, JsonRules& rules) { ::KindOf<ByName<T>>().write(&map, to, rules); }
};

// The same for one record within another: it keeps its defaults.
template <class T>
struct PhpObjectConverter {
  static bool Read(T& record, const Json& from, JsonRules& rules) {
    record = {};
    return !from.is_object() || ::KindOf<T>().read(&record, from, rules);
  }
  static void Write(const T& record, Json& to, JsonRules& rules) { ::KindOf<T>().write(&record, to, rules); }
};

}  // namespace Quelt::Creator
