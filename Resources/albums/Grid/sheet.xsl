<?xml version="1.0" encoding="UTF-8"?>
<!-- A light table: rows and columns of thumbnails. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="page.xsl"/>
<xsl:param name="ThumbnailPageStartItem"/>
<xsl:variable name="sheet" select="/Doc/ThumbnailPages/Page[number($ThumbnailPageStartItem)]"/>
<xsl:variable name="prefix" select="$sheet/ThumbnailPagePathPrefix"/>

<xsl:template match="/">
  <html lang="{$words/Language}">
    <xsl:call-template name="head"/>
    <body style="--columns:{count($sheets[1]/Row[1]/Column)}">
      <xsl:call-template name="header"/>
      <main>
        <ul class="grid">
          <xsl:for-each select="$sheet/Row/Column">
            <li id="p{CurrentImagePageNumber}">
              <xsl:if test="position() = 1"><xsl:attribute name="data-picture"><xsl:value-of select="CurrentImagePageNumber"/></xsl:attribute></xsl:if>
              <a href="{$prefix}{ImagePagePath}"><xsl:call-template name="thumbnail"/></a>
              <xsl:call-template name="tags"><xsl:with-param name="tags" select="ThumbnailTags"/></xsl:call-template>
            </li>
          </xsl:for-each>
        </ul>
      </main>
      <xsl:for-each select="$sheet"><xsl:call-template name="sheet-links"/></xsl:for-each>
      <xsl:call-template name="footer"/>
    </body>
  </html>
</xsl:template>
</xsl:stylesheet>
