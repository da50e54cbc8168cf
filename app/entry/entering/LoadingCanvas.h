#pragma once
class Node;

// What is seen of the loading cover: a room under a veil, the line, the bar, and a tip.
void BuildLoadingCanvas(Node& root);
