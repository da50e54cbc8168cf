#pragma once
#include "engine/scene/Node.h"

namespace Quelt::UI {

// The orders that a list can be asked for.
enum class ListOrder : int32_t { Default, NameAscending, NameDescending };

// What feeds a list: a component that knows of more items than are shown.
class IQueltListSource {
 public:
  virtual ~IQueltListSource() = default;
  virtual int Total() const = 0;  // in all, loaded or not
  virtual void Order(ListOrder order) = 0;
};

// Tells which component feeds a list, by the list's content.
class QueltListSources {
 public:
  template <std::derived_from<Component> T>
    requires std::derived_from<T, IQueltListSource>
  static void Register(const Node* content, T* source) {
    if (content && source) Keep(*content, source, source);
  }
  static void Unregister(const Node* content, const IQueltListSource* source);
  static IQueltListSource* For(const Node* content);  // none where nobody feeds it, or no longer

 private:
  static void Keep(const Node& content, Component* component, IQueltListSource* source);
};

}  // namespace Quelt::UI
