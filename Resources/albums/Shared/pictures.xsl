<?xml version="1.0" encoding="UTF-8"?>
<!-- All pictures, for the slide show: place, width, height, page, title. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:output method="text" encoding="UTF-8"/>

<xsl:template match="/">albumPictures=[<xsl:for-each select="/Doc/ImagePages/Page">
    <xsl:if test="position() &gt; 1">,
</xsl:if>["<xsl:value-of select="ImagePath"/>",<xsl:value-of select="ImageWidth"/>,<xsl:value-of select="ImageHeight"/>,"<xsl:value-of select="ImagePagePath"/>","<xsl:call-template name="escape">
      <xsl:with-param name="text" select="translate(Title, '&#10;&#13;&#9;', '   ')"/>
    </xsl:call-template>"]</xsl:for-each>]
</xsl:template>

<!-- Quotes and backslashes get a backslash. -->
<xsl:template name="escape">
  <xsl:param name="text"/>
  <xsl:variable name="marked" select="translate($text, '\', '&quot;')"/>
  <xsl:choose>
    <xsl:when test="contains($marked, '&quot;')">
      <xsl:variable name="place" select="string-length(substring-before($marked, '&quot;')) + 1"/>
      <xsl:value-of select="concat(substring($text, 1, $place - 1), '\', substring($text, $place, 1))"/>
      <xsl:call-template name="escape"><xsl:with-param name="text" select="substring($text, $place + 1)"/></xsl:call-template>
    </xsl:when>
    <xsl:otherwise><xsl:value-of select="$text"/></xsl:otherwise>
  </xsl:choose>
</xsl:template>
</xsl:stylesheet>
