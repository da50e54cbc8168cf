#pragma once
class Node;

// What stands in a space where its makers put a film, a sound or a document, before it has come.
class AudioAndVideoPlayer;

namespace MediaTemplates {

void BuildFilm(Node& root);
void BuildSound(Node& root);
void BuildDocument(Node& root);

// Buttons to play, pause and stop a film that belongs to a ready-made space, on a plate of their own.
Node& AddFilmButtons(Node& root, AudioAndVideoPlayer& player);

}  // namespace MediaTemplates
