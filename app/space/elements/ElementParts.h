#pragma once
#include "engine/scene/Node.h"

class Button;
class ElementText;
class FilmPlayer;
class Light;
class NameRotationFixer;
class SoundSource;
class SpriteRenderer;
class ViewImageOnClick;

// Marks what a feature put into an element for itself: the element's properties leave it alone.
class QueltTraitsExempt final : public Component {};

// What of an element its properties act on. Looked for again only when something came into it or went.
class ElementParts {
 public:
  Ref<FilmPlayer> film;
  Ref<SpriteRenderer> picture;
  Ref<ViewImageOnClick> viewer;
  std::vector<Ref<SoundSource>> sounds;
  std::vector<Ref<Button>> buttons;
  std::vector<Ref<ElementText>> texts;
  std::vector<Ref<Light>> lamps;

  bool Find(const Node& element);  // whether it looked again
  // What hangs under an element as an element of its own is no part of it.
  static bool Holds(const Node& element, const Component& part);

 private:
  bool AnyGone() const;
  int treeSize_ = 0;
  bool had_[3] = {};
};
