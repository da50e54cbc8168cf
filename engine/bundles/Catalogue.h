#pragma once
#include <typeinfo>
#include <vector>

#include "base/Task.h"

// A list of content that can be loaded by key. What lies elsewhere comes in bundles: files that hold the content
// of one or several keys.
class Catalogue : public Object {
 public:
  struct Bundle {
    std::string name, hash;
    int64_t bytes = 0;
  };

  virtual bool Has(std::string_view key) const = 0;
  virtual std::vector<std::string> Labelled(std::string_view label) const = 0;  // the keys that carry it
  // The bundles a key needs that are not on this device yet. Throws what went wrong.
  virtual std::vector<Bundle> Missing(std::string_view key) const = 0;
  virtual std::vector<Bundle> Needed(std::string_view key) const { return Missing(key); }  // here or not
  // False where somebody else keeps them: nothing that is needed is then ever left out of Missing.
  virtual bool KnowsWhatIsHere() const { return true; }
  // Fetches one of them, and tells how many bytes came. Throws what went wrong.
  virtual Task<> Download(Bundle bundle, Action<int64_t> came, Cancel cancel) = 0;
  // The content itself, of the type that is asked for. None where it is of another; throws what went wrong.
  virtual Task<Own<Object>> Load(std::string key, const std::type_info* type) = 0;
};
