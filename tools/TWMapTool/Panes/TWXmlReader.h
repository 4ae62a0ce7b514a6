#pragma once
#include "wintypes.h"
#include <pugixml.hpp>
#include <string>

/// Walks through an XML file and reports the attributes of its elements in their order.
class CTWXmlReader
{
public:
    virtual ~CTWXmlReader() = default;

    bool Load(const char* szPath);   // false: missing or damaged, see GetError
    void Walk() { Walk(m_Document, 0); }
    const std::string& GetError() const { return m_strError; }

protected:
    /// Without attributes an element is reported once, with null texts.
    virtual void OnAttribute(const char* szElement, const char* szName, const char* szValue) = 0;

private:
    void Walk(const pugi::xml_node& parent, int nDepth);

    pugi::xml_document m_Document;
    std::string m_strError;
};
