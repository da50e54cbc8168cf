#pragma once
class Node;

// A person of the room before they are dressed, as "PC/Player": body, controls, camera, name.
void BuildPlayer(Node& player);
