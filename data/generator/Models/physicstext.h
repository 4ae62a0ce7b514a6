#pragma once
#include <string>
#include <vector>

#include "d3dx9math.h"

class Skeleton;

/// Writes the texts in which rigid bodies of objects are described.
class PhysicsText
{
public:
    void BeginObject();
    /// In the object's space. The link names the bone that carries the body; empty: it moves freely.
    void AddBox(const std::string& name, const std::string& link, const D3DXVECTOR3& place, const D3DXVECTOR3& halfSize);
    void AddJoint(const std::string& first, const std::string& second, const D3DXVECTOR3& place);

    // Capsules along a man's limbs, for hits, and along those of men and kites, for ragdolls.
    void AddBody(const Skeleton& skeleton);
    void AddRagdoll(const Skeleton& skeleton);

    const std::string& Get() const { return m_Text; }

private:
    struct Limb;
    static const std::vector<Limb> MAN, KITE;

    void AddCapsule(const Skeleton& skeleton, const Limb& limb, float fRadius);
    void AddMatrix(const D3DXMATRIX& matrix);
    void AddNumbers(std::initializer_list<float> numbers);

    std::string m_Text;
};
