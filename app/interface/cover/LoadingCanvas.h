#pragma once
class Node;
class Scene;

// The picture of the loading cover: a room under a veil, the line, the bar, and a tip.
void BuildLoadingCanvas(Node& root);

// The same as a scene of its own.
void BuildLoadingScene(Scene& scene);
