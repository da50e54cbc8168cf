#pragma once
#include "app/people/pointing/Readable.h"
#include "engine/film/FilmPlayer.h"
#include "engine/render/Renderer.h"

// Shows the film of its node in the space. However the film is shaped, its longer side keeps the same length.
class FilmScreen final : public Component, public Readable {
 public:
  static constexpr float Length = 2, Gap = 0.066f;  // metres
  Ref<Node> below;                                  // stays under its lower edge

  std::optional<Words> ToRead() const override;  // nothing lies over a film that plays
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Fit(float width, float height);
  Ref<FilmPlayer> film_;
  Ref<MeshRenderer> picture_;
};
