/*
 * Collects the components of an element that its properties act on, and keeps them until something
 * changes. Find compares the tree size and asks AnyGone; if either tells of a change, it fills the
 * public references anew and returns true. Parts that the element doesn't hold, or that lie under
 * an exempting mark, are left out.
 */
#include "app/space/media/ElementParts.h"

#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/controls/Control.h"
#include "engine/render/Light.h"
#include "engine/sound/SoundSource.h"

namespace {

bool Exempt(const Component& part, const Node& element) {
  auto* mark = part.node().Above<QueltTraitsExempt>();
  // A mark counts only below the element: one on the element itself or above it exempts nothing.
  return mark && &mark->node() != &element && mark->node().IsBelow(element);
}

template <class T>
void FindFirst(Ref<T>& found, const Node& element) {
  found = nullptr;
  for (T* part : element.AllBelow<T>()) {
    if (!RuntimeMadeObject::Holds(element, *part)) continue;
    // An exempt first part ends the search as well. The reference then stays empty, and no later
    // part takes its place.
    if (!Exempt(*part, element)) found = part;
    return;
  }
}

template <class T>
void FindAll(std::vector<Ref<T>>& found, const Node& element) {
  found.clear();
  for (T* part : element.AllBelow<T>()) {
    if (RuntimeMadeObject::Holds(element, *part) && !Exempt(*part, element)) found.emplace_back(part);
  }
}

template <class T>
bool Gone(const std::vector<Ref<T>>& parts) {
  return std::ranges::any_of(parts, [](const Ref<T>& part) { return !part; });
}

}  // namespace

bool ElementParts::AnyGone() const {
  // had_ tells a lost part from one that was never there. Without it, an element with no film
  // would be searched again on each call.
  return (had_[0] && !film) || (had_[1] && !picture) || (had_[2] && !viewer) || Gone(sounds) || Gone(buttons) ||
         Gone(texts) || Gone(lamps);
}

bool ElementParts::Find(const Node& element) {
  if (treeSize_ == element.TreeSize() && !AnyGone()) return false;
  treeSize_ = element.TreeSize();
  FindFirst(film, element);
  FindFirst(picture, element);
  FindFirst(viewer, element);
  had_[0] = bool(film);
  had_[1] = bool(picture);
  had_[2] = bool(viewer);
  FindAll(sounds, element);
  FindAll(buttons, element);
  FindAll(texts, element);
  FindAll(lamps, element);
  return true;
}
