#pragma once
#include <any>

#include "app/files/downloads/QueltObjectKinds.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Image.h"

// What the window that shows one item large is asked to show.
struct QueltPreviewRequest {
  using Kind = Quelt::UI::QueltObjectKinds::Kind;
  std::string link, title;
  Kind kind = Kind::Model;
  std::any data;  // the record that the item stands for
  Own<Sprite> poster;
  Action<> act;  // the main action
  std::string actKey, actGlyph;
  Action<> also;  // a second one
  std::string alsoKey, alsoIcon, addressable;
  std::optional<Quelt::UI::QueltObjectKinds::Shape> shape;
  std::string description;
};

// What lists of files want from those who can draw them: the preview's folder answers it. Where nobody does, lists go
// on without.
namespace FilePreview {

inline PerRun<Action<const QueltPreviewRequest&>> open;

// ---- thumbnails, by the link of the file
inline PerRun<Action<const std::string&, Image&, QueltPreviewRequest::Kind>> show;  // a model, a film or a sound
inline PerRun<Action<const std::string&, const std::string&>> known;  // the backend has a picture of it, there
inline PerRun<Action<const std::string&, const std::string&>> store;  // this PNG is its thumbnail
using Photographer = Task<std::string> (*)(std::string path);
inline PerRun<Photographer> photograph;  // a PNG of a model's file; empty where it shows nothing

}  // namespace FilePreview
