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

 private:
  bool AnyGone() const;
  int treeSize_ = 0;
  bool had_[3] = {};
};
