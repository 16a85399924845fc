// What a map view draws amid its map: the map renderer calls back when it is time. Core thread only.
#pragma once

class SceneHost {
public:
  virtual ~SceneHost() = default;
  // Over roads and areas, under the names: the route, and what rises from the ground.
  virtual void DrawScene() = 0;
  // Over everything of the map.
  virtual void DrawRouteManager() = 0;
};
