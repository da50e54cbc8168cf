#pragma once
class Node;

// What stands in a space where its makers put a film, a sound or a document, before it has come.
namespace MediaTemplates {

void BuildFilm(Node& root);
void BuildSound(Node& root);
void BuildDocument(Node& root);

}  // namespace MediaTemplates
