#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "skeleton.h"

/// Where a foot stands: to the right, above the ground, to the front; and degrees by which the heel is raised.
struct FootPlace
{
    float fPlace[4];
};

/// What a pose says about a creature; what it leaves out is as at rest.
struct PoseValues
{
    std::map<std::string, D3DXVECTOR3> Turns;   // degrees about front, up and left, in the parent's frame
    std::optional<D3DXVECTOR3> Move;            // of the root, in model space
    std::map<std::string, FootPlace> Feet;      // "L" and "R", in front "FL" and "FR"; others follow their leg
};

/// A whole skeleton in one pose.
class Pose
{
public:
    Pose(const Skeleton& skeleton, const PoseValues& values);

    /// Relative to the parent; the root relative to the model.
    D3DXQUATERNION GetRotation(int nBone) const;
    D3DXVECTOR3 GetRootPlace() const { return m_Places[0]; }
    D3DXMATRIX GetWorld(int nBone) const;

private:
    void Place(int nBone, const D3DXMATRIX& turn);
    void SetFoot(const std::string& leg, const FootPlace& foot);

    const Skeleton& m_Skeleton;
    std::vector<D3DXMATRIX> m_Turns;   // bone to model, without the place
    std::vector<D3DXVECTOR3> m_Places;
    std::vector<D3DXMATRIX> m_Locals;   // relative to the parent
};
