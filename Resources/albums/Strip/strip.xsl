<?xml version="1.0" encoding="UTF-8"?>
<!-- One large picture, and below it the strip of its neighbours. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="page.xsl"/>
<xsl:param name="ImagePageStartItem"/>
<xsl:variable name="page" select="/Doc/ImagePages/Page[number($ImagePageStartItem)]"/>
<xsl:variable name="prefix" select="$page/ImagePagePathPrefix"/>
<xsl:variable name="number" select="$page/CurrentImagePageNumber"/>
<xsl:variable name="sheet" select="$sheets[ceiling($number div $picturesInSheet)]"/>

<xsl:template match="/">
  <html lang="{$words/Language}">
    <xsl:call-template name="head"><xsl:with-param name="title" select="$page/Title"/></xsl:call-template>
    <body class="one">
      <xsl:call-template name="header"/>
      <xsl:for-each select="$page">
        <main>
          <figure data-picture="{CurrentImagePageNumber}" style="--w:{ImageWidth};--h:{ImageHeight}">
            <xsl:call-template name="picture-steps-and-photo"/>
            <figcaption>
              <xsl:call-template name="tags"><xsl:with-param name="tags" select="ImageTags"/></xsl:call-template>
            </figcaption>
          </figure>
        </main>
        <xsl:call-template name="picture-bar"><xsl:with-param name="withTitle" select="false()"/></xsl:call-template>
      </xsl:for-each>
      <nav class="strip" aria-label="{$words/Pages}">
        <ul>
          <xsl:for-each select="$sheet/Column">
            <li>
              <a href="{$prefix}{ImagePagePath}">
                <xsl:if test="CurrentImagePageNumber = $number"><xsl:attribute name="aria-current">page</xsl:attribute></xsl:if>
                <xsl:call-template name="thumbnail"/>
              </a>
            </li>
          </xsl:for-each>
        </ul>
      </nav>
      <xsl:call-template name="footer"/>
    </body>
  </html>
</xsl:template>
</xsl:stylesheet>
