/*
 * Parses an XML file with pugixml and hands each element's attributes to OnAttribute, parents
 * before their children. Load has to succeed before Walk has a new document to go through; when it
 * fails, m_strError tells why.
 */
#include "TWXmlReader.h"
#include "twfileio.h"
#include "winsystem.h"
#include "wintext.h"
#include <algorithm>

bool CTWXmlReader::Load(const char* szPath)
{
    const CTwFileData file(szPath);
    if (!file) {
        m_strError = std::string(szPath) + ": " + GetErrorText(GetLastError());
        return false;
    }
    const pugi::xml_parse_result result = m_Document.load_buffer(file.GetData(), file.GetSize());
    if (result)
        return true;
    const std::string before(reinterpret_cast<const char*>(file.GetData()), size_t(result.offset));
    const size_t nLineStart = before.rfind('\n') + 1;   // 0 in the first line
    const auto nLine = std::count(before.begin(), before.end(), '\n') + 1;
    char szText[512];
    snprintf(szText, sizeof szText, "Error %X - 라인 : %d , 위치 : %d , 원인 : %s", unsigned(result.status), int(nLine),
             int(before.size() - nLineStart) + 1, result.description());
    m_strError = szText;
    // pugixml keeps what it parsed before the error, so the partial tree is dropped here.
    m_Document.reset();
    return false;
}

void CTWXmlReader::Walk(const pugi::xml_node& parent, int nDepth)
{
    for (const pugi::xml_node& node : parent) {
        if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata) {
            char szText[512];
            snprintf(szText, sizeof szText, "%*c%s  Type= [text]  Text= [%s]\r\n", nDepth + 1, ' ', "#text",
                     FromUtf8(node.value()).c_str());
            OutputDebugStringA(szText);
        }
        if (node.type() != pugi::node_element)
            continue;
        const std::string element = FromUtf8(node.name());
        for (const pugi::xml_attribute& attribute : node.attributes())
            OnAttribute(element.c_str(), FromUtf8(attribute.name()).c_str(), FromUtf8(attribute.value()).c_str());
        // An element without attributes is still reported, once, with null for name and value;
        // OnAttribute must allow for that.
        if (!node.first_attribute())
            OnAttribute(element.c_str(), nullptr, nullptr);
        Walk(node, nDepth + 1);
    }
}
