#pragma once
#include <algorithm>
#include <functional>
#include <string>
#include <vector>

namespace Quelt::Interactables {

class LabObject;

// Which values of a lab object have changed: some, or perhaps all.
class LabChange {
 public:
  LabChange() = default;  // any may have
  LabChange(const std::vector<std::string>& keys) : keys_(&keys) {}
  bool Everything() const { return !keys_; }
  bool Has(std::string_view key) const { return !keys_ || std::ranges::find(*keys_, key) != keys_->end(); }

 private:
  const std::vector<std::string>* keys_ = nullptr;
};

// A component on a lab object, or below it, that shows some of its values. It is told whenever they change, here or
// elsewhere. States have the prefix "s.": `if (change.Has("s.plate")) ...`
class ILabPart {
 public:
  virtual ~ILabPart() = default;
  virtual void OnLab(LabObject& lab, const LabChange& change) = 0;
};

// A component on a lab object that has something to read off, for the card of the object.
class ILabReadout {
 public:
  struct Reading {
    std::string key;                     // of the text that says what it is
    std::function<std::string()> value;  // what it is now
  };
  virtual ~ILabReadout() = default;
  virtual void Readouts(std::vector<Reading>& into) = 0;
};

}  // namespace Quelt::Interactables
