#include "mesh/mesh_primitives.h"

#include "core/variables.h"
#include "solids/sub_d_mesh.h"

const std::vector<MeshPrimitive>& meshPrimitives() {
  constexpr Text length{52044, L"长度"}, width{52045, L"宽度"}, height{52046, L"高度"}, axis{52047, L"轴"};
  constexpr Text base{52048, L"基点"}, slope{52049, L"斜度"}, radius{52050, L"半径"}, path{52051, L"扫掠路径"};
  static const std::vector<MeshPrimitive> all{
      {{52034, L"长方体"},
       L"Box",
       "CKvBoxCmd",
       {{length, {52057, L"沿 X 轴为网格长方体的长度设置细分"}, L"DIVMESHBOXLENGTH"},
        {width, {52058, L"沿 Y 轴为网格长方体的宽度设置细分"}, L"DIVMESHBOXWIDTH"},
        {height, {52059, L"沿 Z 轴为网格长方体的高度设置细分"}, L"DIVMESHBOXHEIGHT"}}},
      {{52035, L"圆锥体"},
       L"Cone",
       "CKvConeCmd",
       {{axis, {52060, L"沿网格圆锥体底面的周长设置细分数"}, L"DIVMESHCONEAXIS"},
        {height, {52061, L"在网格圆锥体底面和顶点之间设置细分数"}, L"DIVMESHCONEHEIGHT"},
        {base, {52062, L"在网格圆锥体底面的圆周和圆心点之间设置细分数"}, L"DIVMESHCONEBASE"}}},
      {{52036, L"圆柱体"},
       L"CYlinder",
       "CCylinderCmd",
       {{axis, {52063, L"沿网格圆柱体底面的周长设置细分数"}, L"DIVMESHCYLAXIS"},
        {height, {52064, L"在网格圆柱体的底面和顶面之间设置细分数"}, L"DIVMESHCYLHEIGHT"},
        {base, {52065, L"在网格圆柱体底面的圆周和圆心点之间设置细分数"}, L"DIVMESHCYLBASE"}}},
      {{52037, L"棱锥体"},
       L"Pyramid",
       "CKvPyramidCmd",
       {{length, {52066, L"为网格棱锥体底面的边设置细分数"}, L"DIVMESHPYRLENGTH"},
        {height, {52067, L"在网格棱锥体的底面和顶之间设置细分数"}, L"DIVMESHPYRHEIGHT"},
        {base, {52068, L"在网格棱锥体底面周长和中心点之间设置细分数"}, L"DIVMESHPYRBASE"}}},
      {{52038, L"球体"},
       L"Sphere",
       "CKvSphereCmd",
       {{axis, {52069, L"沿网格球体的轴端点设置半径细分数"}, L"DIVMESHSPHEREAXIS"},
        {height, {52070, L"在网格球体的两个轴端点之间设置细分数"}, L"DIVMESHSPHEREHEIGHT"}}},
      {{52039, L"楔体"},
       L"Wedge",
       "CKvWedgeCmd",
       {{length, {52071, L"沿 X 轴为网格楔体的长度设置细分"}, L"DIVMESHWEDGELENGTH"},
        {width, {52072, L"沿 Y 轴为网格楔体的宽度设置细分"}, L"DIVMESHWEDGEWIDTH"},
        {height, {52073, L"沿 Z 轴为网格楔体的高度设置细分数目"}, L"DIVMESHWEDGEHEIGHT"},
        {slope, {52074, L"沿楔体顶端延伸到底面边的坡度设置细分数"}, L"DIVMESHWEDGESLOPE"},
        {base, {52075, L"在网格楔体三角形边的周长中点之间设置细分数"}, L"DIVMESHWEDGEBASE"}}},
      {{52040, L"圆环体"},
       L"Torus",
       "CKvTorusCmd",
       {{radius, {52076, L"沿形成圆环管轮廓的圆周设置细分数"}, L"DIVMESHTORUSPATH"},
        {path, {52077, L"沿圆环管轮廓扫掠路径形成的圆周设置细分数"}, L"DIVMESHTORUSSECTION"}}}};
  return all;
}

namespace {

int count(const wchar_t* variable) { return shortVariable(variable, 3); }

template <class Set>
std::unique_ptr<OdDbEntity> meshBy(Set set) {
  auto mesh = std::make_unique<OdDbSubDMesh>();
  return set(*mesh) == eOk ? std::move(mesh) : nullptr;
}

}  // namespace

std::unique_ptr<OdDbEntity> MeshMaker::box(double x, double y, double z) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    return mesh.setBox(x, y, z, count(L"DIVMESHBOXLENGTH"), count(L"DIVMESHBOXWIDTH"), count(L"DIVMESHBOXHEIGHT"),
                       level_);
  });
}
std::unique_ptr<OdDbEntity> MeshMaker::wedge(double x, double y, double z) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    return mesh.setWedge(x, y, z, count(L"DIVMESHWEDGELENGTH"), count(L"DIVMESHWEDGEWIDTH"),
                         count(L"DIVMESHWEDGEHEIGHT"), count(L"DIVMESHWEDGESLOPE"), count(L"DIVMESHWEDGEBASE"), level_);
  });
}
std::unique_ptr<OdDbEntity> MeshMaker::frustum(double height, double xRadius, double yRadius, double top) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    return isCylinder ? mesh.setCylinder(xRadius, yRadius, height, count(L"DIVMESHCYLAXIS"), count(L"DIVMESHCYLHEIGHT"),
                                         count(L"DIVMESHCYLBASE"), level_)
                      : mesh.setCone(xRadius, yRadius, height, count(L"DIVMESHCONEAXIS"), count(L"DIVMESHCONEHEIGHT"),
                                     count(L"DIVMESHCONEBASE"), top / xRadius, level_);
  });
}
std::unique_ptr<OdDbEntity> MeshMaker::sphere(double radius) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    return mesh.setSphere(radius, count(L"DIVMESHSPHEREAXIS"), count(L"DIVMESHSPHEREHEIGHT"), level_);
  });
}
std::unique_ptr<OdDbEntity> MeshMaker::torus(double major, double minor) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    return mesh.setTorus(major, count(L"DIVMESHTORUSPATH"), count(L"DIVMESHTORUSSECTION"), minor / major, 0, level_);
  });
}
std::unique_ptr<OdDbEntity> MeshMaker::pyramid(double height, int sides, double radius, double top) const {
  return meshBy([&](OdDbSubDMesh& mesh) {
    const OdResult result = mesh.setPyramid(radius, height, count(L"DIVMESHPYRLENGTH"), count(L"DIVMESHPYRHEIGHT"),
                                            count(L"DIVMESHPYRBASE"), sides, top / radius, level_);
    return result ? result : mesh.transformBy(OdGeMatrix3d::rotation(OdaPI / sides, OdGeVector3d::kZAxis));
  });
}
