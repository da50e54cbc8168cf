#include "base/Event.h"

#include <cxxabi.h>

#include <cstdlib>
#include <string>
#include <typeinfo>

#include "base/Waiting.h"

void ListenerIndex::Add(const void* key) {
  if (links_.size() >= heads_.size()) {
    heads_.assign(std::max<size_t>(64, heads_.size() * 2), None);
    for (uint32_t place = 0; place < links_.size(); ++place) {
      links_[place].next = std::exchange(heads_[Hash(links_[place].key) & (heads_.size() - 1)], place);
    }
  }
  auto place = static_cast<uint32_t>(links_.size());
  links_.push_back({key, std::exchange(heads_[Hash(key) & (heads_.size() - 1)], place)});
}

uint32_t ListenerIndex::First(const void* key) const { return heads_[Hash(key) & (heads_.size() - 1)]; }

void LogListenerThrew(const Life* owner) {
  std::string who = "A listener";
  if (owner && !owner->ended) {
    const Object& object = *owner->object;
    char* name = abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr);
    if (name) who += " of " + std::string(name);
    std::free(name);
  }
  LogEscaped(who.c_str(), std::current_exception());
}
